export { MOST_BYTES } from './zip/inflate';
export { type Packed, readZip, type ZipEntry } from './zip/read';
export { writeZip } from './zip/write';
