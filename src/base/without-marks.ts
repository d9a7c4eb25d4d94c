/** What is copied from an Arabic text may carry marks of direction that nobody sees. */
export const withoutMarks = (text: string): string => text.replace(/\p{Cf}/gu, "");
