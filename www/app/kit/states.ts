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

/** Grey rows in the place of a list that still loads. */
export const skeletonList = (n = 6): Html => html`${Array(n).fill(SKELETON)}`;

/** What stands in the place of a list without rows: what will be here, and the way to fill it. */
export const emptyState = (name: IconName, title: string, text = '', button: Html | false = false): Html =>
  html`<div class="empty">${icon(name, 48)}<h2>${title}</h2>${text && html`<p>${text}</p>`}${button}</div>`;

/** Stands in the place of what didn't come. Whatever it is in answers `again`. */
export function fault(error: unknown): Html {
  if (!(error instanceof ApiError)) console.error(error);
  const title = error instanceof ApiError ? error.message : 'Не удалось загрузить';
  // A refusal of the service has nothing to do with the network.
  const refused = error instanceof ApiError && error.status > 0;
  return emptyState('info', title, refused ? '' : 'Проверьте сеть и попробуйте ещё раз', againButton(error));
}
