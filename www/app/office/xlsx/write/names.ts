const LONGEST = 31;

/** The sheets' names as other programs accept them: without some characters, short, and unique regardless of case. */
export function fileNames(names: string[]): string[] {
  const taken = new Set<string>();
  return names.map((name, index) => {
    const clean = cut(name.replace(/[[\]:*?/\\]/g, '').replace(/^'+/, ''), LONGEST) || `Лист${index + 1}`;
    let free = clean;
    for (let n = 2; taken.has(free.toLowerCase()); n++) free = `${cut(clean, LONGEST - 3 - String(n).length)} (${n})`;
    taken.add(free.toLowerCase());
    return free;
  });
}

/** Cuts a name without leaving half a character or an apostrophe at the end. */
const cut = (text: string, length: number): string =>
  text
    .slice(0, length)
    .replace(/[\ud800-\udbff]$/, '')
    .replace(/'+$/, '');
