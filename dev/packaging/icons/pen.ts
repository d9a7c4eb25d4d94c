// Runs in a page with the letter's font: draws one icon at one size, since a large picture made small is no small icon.

export type Icon = "application" | "tile" | "document" | "template";

const INK = "#0c0c0d";
const PAPER = "#ffffff";
const LINE = "#c9c7c1";

/** Answers the picture as a PNG's data address. */
export function draw(icon: Icon, size: number): string {
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = size;
  const pen = canvas.getContext("2d")!;

  /** The letter, its ink in the middle of this square. */
  function letter(colour: string, x: number, y: number, side: number): void {
    pen.font = `700 ${side}px Letter`;
    const ink = pen.measureText("ك");
    const [left, right] = [ink.actualBoundingBoxLeft, ink.actualBoundingBoxRight];
    const [up, down] = [ink.actualBoundingBoxAscent, ink.actualBoundingBoxDescent];
    const scale = side / Math.max(left + right, up + down);
    pen.font = `700 ${side * scale}px Letter`;
    pen.fillStyle = colour;
    pen.fillText("ك", x + side / 2 + ((left - right) * scale) / 2, y + side / 2 + ((up - down) * scale) / 2);
  }

  function tile(margin: number, share: number): void {
    const side = size - 2 * margin;
    pen.fillStyle = INK;
    pen.beginPath();
    pen.roundRect(margin, margin, side, side, side * 0.225);
    pen.fill();
    const inner = Math.round(side * share);
    letter(PAPER, margin + (side - inner) / 2, margin + (side - inner) / 2, inner);
  }

  function page(): void {
    const line = Math.max(1, Math.round(size / 64));
    const [width, height] = [Math.round(size * 0.74), Math.round(size * 0.94)];
    const [left, top] = [
      Math.round((size - width) / 2) + line / 2,
      Math.round((size - height) / 2) + line / 2,
    ];
    const [right, bottom] = [left + width - line, top + height - line];
    const fold = size * 0.2;
    pen.beginPath();
    pen.moveTo(left, top);
    pen.lineTo(right - fold, top);
    pen.lineTo(right, top + fold);
    pen.lineTo(right, bottom);
    pen.lineTo(left, bottom);
    pen.closePath();
    pen.fillStyle = PAPER;
    pen.fill();
    pen.lineWidth = line;
    pen.strokeStyle = size < 48 ? "#77756f" : LINE;
    pen.stroke();
    pen.beginPath();
    pen.moveTo(right - fold, top);
    pen.lineTo(right - fold, top + fold);
    pen.lineTo(right, top + fold);
    pen.stroke();
    const inner = width * (size < 48 ? 0.72 : 0.5);
    letter(INK, (size - inner) / 2, top + fold + (height - fold - inner) * 0.42, inner);
  }

  // macOS leaves room around its tiles; where every point counts there is none to leave.
  if (icon === "application") tile(size < 64 ? 0 : Math.round(size * 0.098), size < 64 ? 0.68 : 0.56);
  else if (icon === "tile") tile(0, size < 48 ? 0.7 : 0.58);
  else if (icon === "document") page();
  else letter("#000000", size * 0.06, size * 0.06, size * 0.88);
  return canvas.toDataURL("image/png");
}
