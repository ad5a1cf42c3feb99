const LONGEST = 31;

/** The sheets' names as other programs accept them: without some signs, short, and each only once whatever the case of its letters. */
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

/** Cuts without leaving half of a sign or an apostrophe at the end, where none may stand. */
const cut = (text: string, length: number): string =>
  text
    .slice(0, length)
    .replace(/[\ud800-\udbff]$/, '')
    .replace(/'+$/, '');
