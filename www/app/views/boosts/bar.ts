import type { BoostStatus } from '#common/records/boosts';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import './boosts.css';

/** The progress to the next level in percent; 100 at the highest level. */
export const doneOf = ({ votes, prev, next }: Pick<BoostStatus, 'votes' | 'prev' | 'next'>): number =>
  next ? Math.min(100, Math.round(((votes - prev) / Math.max(1, next - prev)) * 100)) : 100;

/** The progress bar between two levels. Unless it is `small`, their names stand above. */
export function levelBar(status: BoostStatus, small = false): Html {
  const { level, votes, next } = status;
  const done = doneOf(status);
  const label = html`${icon('bolt', 16)}${votes}${!!next && ` / ${next}`}`;
  const ends = html`<div class="level-ends"><span>Ур. ${level}</span><span>${next ? `Ур. ${level + 1}` : 'Максимум'}</span></div>`;
  // Two copies of the label, one in the colour for the filled part and one for the rest.
  return html`
    ${!small && ends}
    <div class="level" style="--p:${done}%" role="progressbar" aria-label="До следующего уровня" aria-valuenow="${done}"><span>${label}</span><span aria-hidden="true">${label}</span></div>`;
}
