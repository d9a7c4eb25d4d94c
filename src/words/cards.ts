/** On the cards that the server sends. */
export const CARD = {
  forName: { en: "For {name}", ar: "إلى {name}" },
};
