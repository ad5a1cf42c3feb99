import { ApiError } from '#core/api';
import { againButton } from './again';
import { type Html, html } from './html';
import { type IconName, icon } from './icons';

const SKELETON = html`
  <div class="item">
    <span class="sk" style="width:54px;height:54px;border-radius:50%"></span>
    <span class="grow" style="gap:8px">
      <span class="sk" style="width:45%;height:14px"></span><span class="sk" style="width:75%;height:12px"></span>
    </span>
  </div>`;

/** Placeholders for the rows of a loading list. */
export const skeletonList = (n = 6): Html => html`${Array(n).fill(SKELETON)}`;

/** Shown in place of an empty list: what will be here, and how to add it. */
export const emptyState = (name: IconName, title: string, text = '', button: Html | false = false): Html =>
  html`<div class="empty">${icon(name, 48)}<h2>${title}</h2>${text && html`<p>${text}</p>`}${button}</div>`;

/** Shown in place of what failed to load. The `onActs` around it needs an act `again`. */
export function fault(error: unknown): Html {
  if (!(error instanceof ApiError)) console.error(error);
  const title = error instanceof ApiError ? error.message : 'Не удалось загрузить';
  // A refusal has nothing to do with the network.
  const refused = error instanceof ApiError && error.status > 0;
  return emptyState('info', title, refused ? '' : 'Проверьте сеть и попробуйте ещё раз', againButton(error));
}
