/*
 * Tells the user how a request for verification ended, in a banner that leads to the verification
 * page. An approval also updates the user's own record; every other status is shown as a
 * rejection.
 */
import type { Notice } from '#common/types';
import { keepMe } from '#core/account/me';
import { state } from '#core/state';
import { banner } from '#kit/banner';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { openVerify } from './screens';

/** Shows the result of the user's request for verification. */
export function tellVerdict({ status, reason }: Notice): void {
  const approved = status === 'approved';
  // Skipped while no user is loaded; the banner still appears.
  if (approved && state.me) keepMe({ ...state.me, verified: true });
  // A rejection without a reason gets general advice instead.
  const [title, text] = approved
    ? ['Аккаунт подтверждён!', 'Теперь рядом с вашим именем есть галочка']
    : ['Верификация отклонена', String(reason || 'Проверьте данные и отправьте заявку снова')];
  banner(
    html`<span class="tile ${approved ? 'blue' : 'red'}">${icon(approved ? 'verified' : 'close', 24)}</span>
      <span class="grow"><b>${title}</b><small>${text}</small></span>`,
    openVerify,
  );
}
