/*
 * Builds the sheet for inviting friends: a QR code, links to copy, a share button and the referral
 * figures. The links come from the username in state and are ready at once, so the sheet opens
 * without waiting for the network. The figures start as dashes and are filled in place when
 * /api/referrals answers; if that request fails, the dashes stay and the rest goes on working.
 */
import { bareLink, plural } from '#common/format';
import { coins } from '#common/money';
import type { ReferralStats } from '#common/records/settings';
import { qrCode } from '#components/qrcode';
import { api } from '#core/api';
import { SITE } from '#core/net/servers';
import { untilAnswered } from '#core/net/untilanswered';
import { native } from '#core/platform';
import { state } from '#core/state';
import { onActs } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { $, fill, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { logoSvg } from '#kit/logo';
import type { Tint } from '#kit/rows';
import { shareOut } from '#kit/share';
import { sheet } from '#kit/sheet';
import { haptic } from '#kit/touch';
import './settings.css';

/** The address of the application, with the user's name for the referral, and that of their profile. */
export function inviteLinks(username: string | null | undefined): { invitation: string; profile?: string } {
  // Without a username there is nobody to credit, so the plain download address is given and
  // profile is left out, which also drops the profile row from the sheet.
  if (!username) return { invitation: `${SITE}/download/` };
  // Encoded because the name goes into both a query and a path: a character such as & or / would
  // otherwise change the meaning of the address.
  const name = encodeURIComponent(username);
  return { invitation: `${SITE}/download/?ref=${name}`, profile: `${SITE}/@${name}` };
}

const FIGURES = ['приглашено', 'общаются', 'заработано'];

/**
 * Values are matched to FIGURES by position, so the caller must pass invited, active and earned in
 * that order. A missing value shows as a dash: figures([]) draws three dashes as the placeholder.
 */
const figures = (values: readonly string[]): Html =>
  html`${FIGURES.map((label, i) => html`<span><b>${values[i] ?? '—'}</b><small>${label}</small></span>`)}`;

const reward = ({ reward, need }: ReferralStats): Html => html`
  <span class="tile orange">${icon('gift', 20)}</span>
  <span class="grow">+${coins(reward)} за каждого друга<small>Когда друг зарегистрируется по вашей ссылке и напишет ${plural(need, 'сообщение', 'сообщения', 'сообщений')}</small></span>`;

const linkRow = (act: string, label: string, link: string, name: IconName, tint: Tint): Html => html`
  <button type="button" class="item" data-act="${act}">
    <span class="tile ${tint}">${icon(name, 20)}</span><span class="grow">${label}<small class="set-link">${bareLink(link)}</small></span>${icon('copy', 20)}
  </button>`;

async function copy(link: string): Promise<void> {
  haptic(8);
  native('copy', link);
  await copyText(link, 'Ссылка скопирована');
}

function share(link: string): Promise<void> {
  const text = `Привет! Я в Vantiro — переходи и общайся со мной: ${link}`;
  return shareOut(text, { title: 'Vantiro', text, url: link });
}

/** The user's invite link with a QR code and the number of people who have followed it. */
export function inviteFriends(): void {
  const { invitation, profile } = inviteLinks(state.me?.username);
  // Made into an element here, not left as markup, because the click handler is attached to it
  // directly below; it goes in as the sheet's foot, while onActs is given the body.
  const foot = h(html`<button type="button" class="btn primary wide">${icon('share', 20)}Поделиться ссылкой</button>`);
  const { body, signal } = sheet({
    title: 'Пригласить друзей',
    foot,
    body: html`
      <div class="set-invite">
        <div class="set-qr">${qrCode(invitation, true)}<span>${logoSvg(40)}</span></div>
        <h3 aria-level="2">Зовите друзей в Vantiro</h3>
        <p>Пусть друг наведёт камеру на код или откроет ссылку — там можно скачать приложение</p>
        <div class="set-figures">${figures([])}</div>
      </div>
      <div class="item set-reward" hidden></div>
      <div class="list">
        ${linkRow('invitation', 'Ссылка-приглашение', invitation, 'link', 'blue')}
        ${profile && linkRow('profile', 'Мой профиль', profile, 'user', 'violet')}
      </div>`,
  });
  foot.onclick = () => void share(invitation);
  onActs(body, {
    invitation: () => copy(invitation),
    // The assertion holds because the row with this action is drawn just when profile is set.
    profile: () => copy(profile!),
  });
  // The links work without these numbers.
  untilAnswered(() => api.get<ReferralStats>('/api/referrals', { signal }), signal).then(
    (stats) => {
      fill($('.set-figures', body)!, figures([String(stats.invited), String(stats.active), coins(stats.earned)]));
      // Written as a negated comparison so that a missing reward, as well as zero, leaves the line
      // hidden. The line is filled first and shown afterwards.
      if (!(stats.reward > 0)) return;
      const line = $('.set-reward', body)!;
      fill(line, reward(stats));
      line.hidden = false;
    },
    () => {},
  );
}
