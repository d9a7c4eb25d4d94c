const BARS = 14;
export const NO_BARS: number[] = new Array(BARS).fill(0);

/**
 * Draws the small wave in the recorder page, a pill that some have on screen, which shows that something is heard: each level
 * from 0 to 1 as a bar, silence as a row of dots.
 */
export function drawBars(canvas: HTMLCanvasElement, levels: number[]): void {
  const { width, height } = canvas;
  const pen = canvas.getContext("2d")!;
  pen.clearRect(0, 0, width, height);
  pen.fillStyle = "#ff6a60";
  levels.forEach((level, i) => {
    const tall = Math.max(4, level * height);
    pen.beginPath();
    pen.roundRect(i * (width / BARS) + 2, (height - tall) / 2, 6, tall, 3);
    pen.fill();
  });
}
