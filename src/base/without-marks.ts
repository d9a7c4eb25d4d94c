/** Words copied from an Arabic text may carry marks of direction that nobody sees, and with which a search finds nothing. */
export const withoutMarks = (text: string): string => text.replace(/\p{Cf}/gu, "");
