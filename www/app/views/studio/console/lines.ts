import { h, html } from '#kit/html';
import './console.css';
import type { HostLogEntry } from '#common/records/studio';

/** Less than so many pixels from the end, the list scrolls along with new lines. */
const NEAR = 120;

export interface LogLines {
  add(entry: HostLogEntry): void;
  /** Adds stored lines, except for those already shown. With `missed`, only lines newer than all previous ones are added. */
  addAll(entries: readonly HostLogEntry[], missed?: boolean): void;
  clear(): void;
  toEnd(): void;
}

const clock = (time: number): string => new Date(time).toLocaleTimeString('ru-RU');

const rowOf = ({ level = 'info', text }: HostLogEntry, time: number): HTMLElement =>
  h(html`<p class="${level}" data-level="${level}"><time>${clock(time)}</time><span>${text}</span></p>`);

/** The lines of a bot's log, sorted by time. The oldest ones beyond `most` are removed. */
export function logLines(box: HTMLElement, most: number): LogLines {
  interface LogRow extends HostLogEntry {
    time: number;
    row: HTMLElement;
  }
  let lines: LogRow[] = [];
  let newest = 0;

  const put = (entry: HostLogEntry) => {
    const time = entry.t ?? Date.now();
    newest = Math.max(newest, entry.t ?? 0);
    const line = { ...entry, time, row: rowOf(entry, time) };
    const before = lines.findLastIndex((other) => other.time <= time);
    if (before < 0) box.prepend(line.row);
    else lines[before].row.after(line.row);
    lines.splice(before + 1, 0, line);
    for (const old of lines.splice(0, lines.length - most)) old.row.remove();
  };
  const toEnd = () => {
    box.scrollTop = box.scrollHeight;
  };
  const following = (run: () => void) => {
    const follows = box.scrollHeight - box.scrollTop - box.clientHeight < NEAR;
    run();
    if (follows) toEnd();
  };

  return {
    add: (entry) => following(() => put(entry)),
    addAll(entries, missed) {
      const before = newest;
      const shown = [...lines];
      const isNew = ({ t, level, text }: HostLogEntry) => {
        if (missed && (t ?? 0) <= before) return false;
        const twin = shown.findIndex((line) => line.t === t && line.text === text && line.level === level);
        if (twin >= 0) shown.splice(twin, 1);
        return twin < 0;
      };
      following(() => entries.filter(isNew).forEach(put));
    },
    clear() {
      box.replaceChildren();
      lines = [];
    },
    toEnd,
  };
}
