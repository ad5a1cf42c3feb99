export { inflateRaw, MOST_BYTES } from './inflate';
export { readZip, type ZipEntry } from './read';
export { writeZip } from './write';
