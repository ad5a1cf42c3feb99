// Lists the parts of the client with their screens, and who sends and hears each event and frame; then the floors of the service's
// areas. It reads all of this from the sources.
import './node.mjs';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { floors } from './floors.mjs';

const root = join(import.meta.dirname, '..');
const read = (path) => (existsSync(join(root, path)) ? readFileSync(join(root, path), 'utf8') : '');

/** The program's sources without comments. */
const sourcesIn = (folder) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .map((name) => name.replaceAll('\\', '/'))
    .filter((name) => name.endsWith('.ts') && !/(\.test|(^|\/)(standin|testing))\.ts$/.test(name))
    .map((name) => ({ name, text: read(`${folder}/${name}`).replace(/^\s*(\/\/|\/?\*).*$/gm, '') }));

/** The family, floor or area that a source belongs to. */
const partOf = (name) => name.replace(/^views\//, '').replace(/(\/.*|\.ts)$/, '');

/** The members of an interface, in all declarations of a source. "chat:" stands for all names that begin so. */
const membersOf = (source, name) =>
  [...source.matchAll(new RegExp(`^( *)(?:export )?interface ${name}\\b.*\\n([\\s\\S]*?)^\\1}`, 'gm'))].flatMap(([, indent, body]) =>
    [...body.matchAll(new RegExp(`^${indent}  (?:'([^']+)'|(\\w+)|\\[\\w+: \`([^$]+)\\$.*\\]): `, 'gm'))].map(([, ...names]) =>
      names.find(Boolean),
    ),
  );

/** What the text at this place is part of: the name of the function that is called, "list" in an array, "table" in a constant. */
function takerOf(text, at) {
  let depth = 0;
  let list = false;
  while (at-- > 0) {
    const sign = text[at];
    if (')]}'.includes(sign)) depth++;
    if (!'([{'.includes(sign) || depth-- > 0) continue;
    depth = 0;
    const before = /([\w$]*)(?:<[^()]*>)?$/.exec(text.slice(Math.max(0, at - 80), at))[1];
    if (sign === '{') return /= $/.test(text.slice(0, at)) ? 'table' : '';
    if (sign === '[' && before) return '';
    if (sign === '(') return list ? 'list' : before;
    list = true;
  }
  return list ? 'list' : '';
}

/** The parts that pass this name to one of the functions. */
function giversOf(sources, functions, name, ofFrames) {
  const quoted = name.endsWith(':') ? `\`${name}$` : `'${name}'`;
  const parts = new Set();
  for (const { name: source, text } of sources) {
    for (let at = text.indexOf(quoted); at >= 0; at = text.indexOf(quoted, at + 1)) {
      const taker = takerOf(text, at);
      // Some modules listen to several events by a list of names.
      const inList = taker === 'list' && functions.test('on') && /\bon\(\w+, /.test(text);
      // Some frames are chosen from a table.
      const inTable = taker === 'table' && ofFrames && name.includes(':');
      const gives = inList || inTable || functions.test(taker);
      if (gives) parts.add(partOf(source));
    }
  }
  return [...parts].sort();
}

const client = sourcesIn('www/app');
const service = sourcesIn('service');
const common = sourcesIn('common');
const WAYS = {
  Events: { title: 'events', from: [client, /^emit$/], to: [client, /^on$/] },
  ServerFrames: {
    title: 'frames',
    prefix: 'ws:',
    from: [service, /^(send|answer|pass|tell\w+)$/],
    to: [client, /^on$/],
    also: [client, /^(hear|obey)$/],
  },
  ClientFrames: { title: 'to service', from: [client, /^send$/], to: [service, /^hear\w*$/] },
};
const alone = [];

const show = (title, names) => names.length && console.log(`  ${title.padEnd(12)}${names.join('  ')}`);

/** Prints the events and frames declared in some sources, with those who send and hear them. */
function showTalk(sources) {
  const text = sources.map(({ text }) => text).join('\n');
  for (const [kind, { title, prefix = '', from, to, also }] of Object.entries(WAYS)) {
    membersOf(text, kind).forEach((name, at) => {
      // Some modules hear their frames without the prefix.
      const hearers = new Set([...giversOf(...to, prefix + name), ...(also ? giversOf(...also, name) : [])]);
      const ends = [giversOf(...from, name, !!prefix), [...hearers].sort()].map((parts) => parts.join(', ') || 'nobody');
      console.log(`  ${(at ? '' : title).padEnd(12)}${name.padEnd(20)} ${ends.join(' → ')}`);
      if (ends.includes('nobody')) alone.push(`${name} (${ends.join(' → ')})`);
    });
  }
}

const about = new Map([...read('www/app/screens.ts').matchAll(/views\/(\w+)\/screens'; \/\/ (.+)/g)].map(([, ...line]) => line));
const families = readdirSync(join(root, 'www/app/views')).sort();

console.log('common');
showTalk(common.filter(({ name }) => !name.startsWith('records/')));
for (const floor of ['core', 'kit', 'media', 'components']) {
  console.log(floor);
  showTalk(client.filter(({ name }) => name.startsWith(`${floor}/`)));
}
for (const family of families) {
  const file = (name) => read(`www/app/views/${family}/${name}`);
  // A family without screens is described in its `start.ts`.
  const words = about.get(family) ?? file('start.ts').match(/^\/\/ (.+)/)?.[1];
  console.log(words ? `${family}: ${words}` : family);
  show(
    'screens',
    [...file('screens.ts').matchAll(/^export const (\w+) =/gm)].map(([, name]) => name),
  );
  show(
    'tab',
    [...file('start.ts').matchAll(/registerTab\('(\w+)'/g)].map(([, tab]) => tab),
  );
  showTalk([
    ...client.filter(({ name }) => name.startsWith(`views/${family}/`)),
    ...common.filter(({ name }) => name === `records/${family}.ts`),
  ]);
}
console.log('\nThe floors of the service, the lowest first:');
for (const areas of floors()) console.log(`  ${areas.join('  ')}`);
console.log(`\nSent or heard by nobody:\n${alone.map((line) => `  ${line}`).join('\n')}`);
