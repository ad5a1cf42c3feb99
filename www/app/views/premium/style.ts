/*
 * Draws the page on which users style their profile, with a preview on top, and saves each choice
 * as soon as it is made. `dressed` lays the choices that are still under way over `state.me`, and
 * `content` draws the result, so the page shows a choice before the service has answered. `save`
 * registers the choice as a wish, sends it and reports failures. Without Premium, choosing
 * something leads to the Premium page, but a video can still be removed. The page has to be drawn
 * once before the groups are set up, because they are looked up in its body.
 */
import { NAME_STYLES } from '#common/people/namestyles';
import { STATUS_EMOJI } from '#common/people/profilelook';
import type { Me } from '#common/types';
import { cover } from '#components/cover';
import { avatarWithVideo, PROFILE_THEMES, themeGrad } from '#components/profilelook';
import { keepNext } from '#core/account/changeme';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { wish, wished } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { choices } from '#kit/choices';
import { animEmoji } from '#kit/emoji';
import { $, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { nameHtml } from '#kit/names';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import type { Tint } from '#kit/rows';
import { haptic } from '#kit/touch';
import { openPremium } from '#screens';
import { chooseVideo, type VideoLook } from './stylevideo';
import './style.css';

/** The accessible names of the colours. */
const COLOURS: Record<string, string> = {
  ocean: 'Океан',
  violet: 'Фиалка',
  sunset: 'Закат',
  mint: 'Мята',
  rose: 'Роза',
  gold: 'Золото',
  night: 'Ночь',
  aurora: 'Аврора',
  fire: 'Огонь',
  forest: 'Лес',
  neon: 'Неон',
  candy: 'Карамель',
};

const LOCKED = html`
  <div class="card look-locked" data-id="locked">
    ${animEmoji('🔒', 44)}<b>Доступно с Vantiro Premium</b><p>Подключите подписку, чтобы украсить профиль</p>
    <button type="button" class="btn primary" data-act="subscribe">Подключить</button>
  </div>`;

function preview(me: Me): Html {
  const { avatar_video, cover_video, profile_theme: theme, emoji_status } = me.premium_profile ?? {};
  // `themeGrad` gives an empty string when there is no known theme, hence `||`: the gradient then
  // comes from the accent colour. It is seen only when `cover` has nothing to show.
  const ground = themeGrad(theme) || 'linear-gradient(color-mix(in srgb, var(--accent), #fff 55%), var(--accent))';
  // An emoji status replaces the star. Subscribers without a status get the star, and others get
  // neither.
  const status = emoji_status ? animEmoji(emoji_status, 24) : me.premium && html`<span class="pbadge">⭐</span>`;
  return html`
    <div class="card look-preview" data-id="preview">
      ${cover(cover_video) ?? html`<div class="p-cover" style="background:${ground}"></div>`}
      <div class="p-who">${avatarWithVideo(me, 92, avatar_video, { theme })}<h2>${nameHtml(me)}${status}</h2>${me.username && html`<p>@${me.username}</p>`}</div>
    </div>`;
}

/**
 * A video that is set gets a second button to remove it, in place of the chevron. Both buttons
 * carry the look in `data-value`, from which the actions of the page learn what to change.
 */
const videoRow = (look: VideoLook, name: IconName, tint: Tint, title: string, text: string, isSet: boolean): Html => html`
  <div class="item" data-id="${look}">
    <button type="button" class="item-main look-video" data-act="video" data-value="${look}">
      <span class="tile ${tint}">${icon(name, 20)}</span><span class="grow">${title}<small>${text}</small></span>${!isSet && icon('chevron', 20)}
    </button>
    ${isSet && html`<button type="button" class="icon-btn look-off" data-act="remove" data-value="${look}" aria-label="${title}: убрать">${icon('trash')}</button>`}
  </div>`;

/**
 * The empty value stands for "none". A look that is null or undefined is compared as an empty
 * string, so the first button of its group is checked.
 */
const choice = (value: string, label: string, chosen: string | null | undefined, content: Html | false, style?: string): Html => html`
  <button type="button" role="radio" aria-checked="${value === (chosen ?? '')}" aria-label="${label}" data-value="${value}" ${style && html`style="${style}"`}>${content}</button>`;

/**
 * Expects the user as `dressed` returns it. With plain `state.me`, a choice would seem to jump
 * back until the service confirms it.
 */
function content(me: Me): Html {
  const { avatar_video, cover_video, profile_theme, emoji_status } = me.premium_profile ?? {};
  const again = 'нажмите, чтобы заменить';
  return html`
    ${!me.premium && LOCKED}${preview(me)}
    <h2 class="section">Видео</h2>
    <div class="list">
      ${videoRow('avatar_video', 'user', 'violet', 'Видео-аватар', avatar_video ? `Установлен · ${again}` : 'До 15 секунд, без звука, по кругу', !!avatar_video)}
      ${videoRow('cover_video', 'video', 'cyan', 'Видео-обложка', cover_video ? `Установлена · ${again}` : 'Живой фон шапки профиля', !!cover_video)}
    </div>
    <h2 class="section">Цвет профиля</h2>
    <div class="look-colours" role="radiogroup" aria-label="Цвет профиля">
      ${choice('', 'Без цвета', profile_theme, icon('close', 22))}
      ${Object.keys(PROFILE_THEMES).map((key) => choice(key, COLOURS[key], profile_theme, false, `background:${themeGrad(key)} border-box`))}
    </div>
    <h2 class="section">Стиль ника</h2>
    <div class="look-names" role="radiogroup" aria-label="Стиль ника">
      ${choice('', 'Обычный', me.name_style, html`<span class="name">${me.name}</span>`)}
      ${NAME_STYLES.map((key) => choice(key, COLOURS[key], me.name_style, nameHtml({ name: me.name, name_style: key }, 'name')))}
    </div>
    <h2 class="section">Эмодзи-статус</h2>
    <div class="card look-moods" role="radiogroup" aria-label="Эмодзи-статус">
      ${choice('', 'Без статуса', emoji_status, html`<span class="look-star">⭐</span>`)}
      ${STATUS_EMOJI.map((emoji) => choice(emoji, emoji, emoji_status, animEmoji(emoji, 36)))}
    </div>
    <p class="note">Оформление видят все: в профиле, в чатах и в ленте. После окончания Premium оно скрывается, а при продлении возвращается.</p>`;
}

/**
 * The keys are the fields under which the looks are saved, and the selectors have to match the
 * classes of the groups in `content`. A selector without its element would break the page when it
 * opens.
 */
const GROUPS = { profile_theme: '.look-colours', name_style: '.look-names', emoji_status: '.look-moods' };
type Look = keyof typeof GROUPS | VideoLook;

/**
 * `save` and `dressed` have to use the same key, or the page wouldn't show what is being saved.
 * Each look has its own.
 */
const wishOf = (look: string): string => `look ${look}`;

/** The user's profile with the latest choices, also those that the service hasn't confirmed. */
function dressed(me: Me): Me {
  // The nulls make sure that each look is present even if the profile lacks it. Otherwise the
  // first colour that somebody picks would be left out of the loop below until it is confirmed.
  // Saved values come later in the object and replace the nulls.
  const looks = Object.entries({ avatar_video: null, cover_video: null, profile_theme: null, emoji_status: null, ...me.premium_profile });
  const premium_profile = Object.fromEntries(looks.map(([look, value]) => [look, wished(wishOf(look), value)]));
  return { ...me, name_style: wished(wishOf('name_style'), me.name_style), premium_profile };
}

/**
 * The name style has its own address and is sent as `style`. Other looks are fields of the user:
 * removing the cover sends `{ cover_video: null }`.
 */
const send = (look: Look, value: string | null): Promise<Me> =>
  look === 'name_style' ? api.post('/api/me/name-style', { style: value }) : api.patch('/api/me', { [look]: value });

export function openProfileStyle(): void {
  const { el, signal } = page({ title: 'Оформление профиля', body: html`<div class="page-body"></div>` });
  const body = $('.page-body', el)!;
  const draw = () => state.me && redraw(body, content(dressed(state.me)));
  draw();

  const save = async (look: Look, to: string | null): Promise<void> => {
    const { premium_profile, name_style } = state.me!;
    // The name style lies on the user and the other looks in `premium_profile`, so both are merged
    // for one lookup. A missing look becomes null, the same value that stands for removal.
    const from = { ...premium_profile, name_style }[look] ?? null;
    try {
      // The haptic signal waits for success. A failure ends in `showError`, which is why callers
      // can start `save` without catching.
      await wish(wishOf(look), { from, to, send: () => keepNext(() => send(look, to)), show: drawChosen });
      haptic(10);
    } catch (error) {
      showError(error);
    }
  };

  const groups = Object.entries(GROUPS).map(([look, selector]) => {
    const group = choices($(selector, body)!, (value) => {
      // The button for "none" has an empty value, which is sent as null.
      if (state.me?.premium) return void save(look as Look, value || null);
      // Nothing is saved without Premium, so the mark goes back to the saved look before the other
      // page opens.
      drawChosen();
      void openPremium();
    });
    return [look as keyof typeof GROUPS, group] as const;
  });
  // Redrawing the markup isn't enough: each group is also told which value is chosen, with an
  // empty string for none. `save` and the groups call this only later, from their callbacks, so it
  // may be defined after them.
  const drawChosen = () => {
    draw();
    const { premium_profile, name_style } = dressed(state.me!);
    for (const [look, group] of groups) group.choose({ ...premium_profile, name_style }[look] ?? '');
  };

  onActs(
    body,
    {
      subscribe: () => openPremium(),
      video: (button) => void (state.me?.premium ? busy(button, () => chooseVideo(button.dataset.value as VideoLook)) : openPremium()),
      // Unlike choosing, removing doesn't ask for Premium, so users whose subscription has ended
      // can still take a video off.
      remove: (button) => void busy(button, () => save(button.dataset.value as VideoLook, null)),
    },
    { signal },
  );
  bus.on('me:changed', drawChosen, { signal });
}
