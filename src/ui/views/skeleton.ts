/** Grey bars in the place of rows that are being loaded. */
export const skeleton = (n: number): string =>
  Array.from({ length: n }, (_, place) => {
    const [title, line] = [46 + ((place * 18) % 30), 78 - ((place * 16) % 30)];
    return `<div class="recent mskel" aria-hidden="true"><i style="--w:70%"></i><i style="--w:${title}%"></i><i style="--w:${line}%"></i></div>`;
  }).join("");

/** Grey lines in the place of a letter that is being written. */
export const letterSkeleton = '<div class="greys" aria-hidden="true"><i></i><i></i><i></i></div>';
