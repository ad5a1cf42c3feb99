/*
 * Shows a compact card with the level of a chat or bot, which opens the full voting page and is
 * loaded and drawn again whenever that page reports a change.
 */
import { plural } from '#common/format';
import type { BoostStatus, BoostTarget, Target } from '#common/records/boosts';
import { api } from '#core/api';
import { fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { levelBar } from './bar';
import { openBoosts } from './page';
import { boostStatus } from './records';

/** Fills the box with the level of a chat or bot. The box is removed if there is none. */
export async function boostCard(box: HTMLElement, type: Target, id: number, target: BoostTarget): Promise<void> {
  let status: BoostStatus;
  try {
    status = await api.get(`/api/boosts/${type}/${id}`, { as: boostStatus });
  } catch {
    return box.remove();
  }
  const { level, votes, next, my_votes } = status;
  // With 27 of 30 votes at level 3, this says that 3 more are needed for level 4. A `next` of 0
  // marks the highest level.
  const left = next ? `Ещё ${plural(next - votes, 'голос', 'голоса', 'голосов')} до уровня ${level + 1}` : 'Максимальный уровень';
  fill(
    box,
    html`
    <button type="button" class="card level-card">
      <span class="level-about">
        <span class="grow"><b>${level ? `Уровень ${level}` : 'Нет уровня'}</b><small>${left}</small></span>
        <span class="btn small">${icon('bolt', 16)}${my_votes ? `Ваших голосов: ${my_votes}` : 'Голосовать'}</span>
      </span>
      ${levelBar(status, true)}
    </button>`,
  );
  // Filling the box replaces the button, so the handler has to be set after each drawing.
  box.querySelector('button')!.onclick = () => openBoosts(type, id, target, () => void boostCard(box, type, id, target));
}
