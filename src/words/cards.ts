export const CARD = {
  forName: { en: "For {name}", ar: "إلى {name}" },
};
