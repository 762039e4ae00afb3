/** An app's packed code that holds nothing but its manifest. */
export function packedCode(version: string): string {
  const manifest = JSON.stringify({ version });
  const files = { src: { files: {} }, 'package.json': { offset: '3', size: manifest.length } };
  const list = JSON.stringify({ files });
  const padded = list.padEnd(Math.ceil(list.length / 4) * 4, '\0');
  const sizes = Buffer.alloc(16);
  [4, padded.length + 8, padded.length + 4, list.length].forEach((size, index) =>
    sizes.writeUInt32LE(size, index * 4),
  );
  return `${sizes.toString('latin1')}${padded}...${manifest}`;
}
