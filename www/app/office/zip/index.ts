export { MOST_BYTES } from './inflate';
export { type Packed, readZip, type ZipEntry } from './read';
export { writeZip } from './write';
