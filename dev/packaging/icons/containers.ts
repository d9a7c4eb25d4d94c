export type Picture = { size: number; png: Buffer };

/** The names under which macOS looks for each picture; some sizes serve a sharper screen, too. */
const ICNS: [name: string, size: number][] = [
  ["icp4", 16],
  ["ic11", 32],
  ["icp5", 32],
  ["ic12", 64],
  ["ic07", 128],
  ["ic13", 256],
  ["ic08", 256],
  ["ic14", 512],
  ["ic09", 512],
  ["ic10", 1024],
];

export function icns(pictures: Picture[]): Buffer {
  const parts = ICNS.flatMap(([name, size]) => {
    const picture = pictures.find((one) => one.size === size);
    return picture ? [chunk(name, picture.png)] : [];
  });
  return chunk("icns", Buffer.concat(parts));
}

function chunk(name: string, data: Buffer): Buffer {
  const head = Buffer.alloc(8);
  head.write(name, "latin1");
  head.writeUInt32BE(data.length + 8, 4);
  return Buffer.concat([head, data]);
}

/** Windows reads pictures of up to 256 points from it. */
export function ico(pictures: Picture[]): Buffer {
  const small = pictures.filter(({ size }) => size <= 256);
  const head = Buffer.alloc(6 + 16 * small.length);
  head.writeUInt16LE(1, 2);
  head.writeUInt16LE(small.length, 4);
  let at = head.length;
  for (const [i, { size, png }] of small.entries()) {
    const entry = 6 + 16 * i;
    // 256 doesn't fit into a byte and is written as 0.
    head.writeUInt8(size % 256, entry);
    head.writeUInt8(size % 256, entry + 1);
    head.writeUInt16LE(1, entry + 4);
    head.writeUInt16LE(32, entry + 6);
    head.writeUInt32LE(png.length, entry + 8);
    head.writeUInt32LE(at, entry + 12);
    at += png.length;
  }
  return Buffer.concat([head, ...small.map(({ png }) => png)]);
}
