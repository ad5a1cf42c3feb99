// Imported first, and written so that old versions of Node.js understand it.
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Vantiro needs Node.js 20.19 or newer, and this is ${process.versions.node}: https://nodejs.org has the newest one`);
  process.exit(1);
}
