/** Grey bars where rows will stand, on the same lines. */
export const skeleton = (n: number): string =>
  Array.from({ length: n }, (_, place) => {
    const [title, line] = [46 + ((place * 18) % 30), 78 - ((place * 16) % 30)];
    return `<div class="recent mskel" aria-hidden="true"><i style="--w:70%"></i><i style="--w:${title}%"></i><i style="--w:${line}%"></i></div>`;
  }).join("");

/** Grey lines where a letter will stand. */
export const letterSkeleton = '<div class="greys" aria-hidden="true"><i></i><i></i><i></i></div>';
