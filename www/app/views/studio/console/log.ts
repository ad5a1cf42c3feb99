import type { Log, Studio } from '../studio';
import './console.css';

/** What the bot writes while it runs. */
export function logPanel(_studio: Studio, _el: HTMLElement): Log {
  return { addLog() {}, addLogs() {}, clearLog() {}, logShown() {} };
}
