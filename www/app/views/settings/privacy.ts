/*
 * Draws the privacy page from tables: SEE and DO hold the rules about who may see or do something,
 * and SWITCHED holds the on/off switches with the place of each. A rule row opens the page for
 * choosing its audience, a switch changes the account directly, and the blacklist row is served by
 * the shared leads. Current values are read at each drawing, so a redraw is enough to show a
 * change.
 */
import type { AccountSwitch } from '#common/people/switches';
import type { PrivacyRule } from '#common/types';
import { hero } from '#components/hero';
import { privacyLabel } from '#components/privacylabel';
import { accountToggle, subPage } from '#components/subpage';
import { privacyNow } from '#core/account/changeme';
import { type Html, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { row, type Tint } from '#kit/rows';
import { privacyKeyPage } from '#screens';
import { lead, leads, listOf } from './leads';
import './settings.css';

/**
 * The order is that of the destructuring in rules(). The first item is the key of the rule, which
 * becomes the row's id and comes back in the tap handler.
 */
type Rule = [PrivacyRule, label: string, IconName, Tint];

const SEE: Rule[] = [
  ['avatar', 'Фото профиля', 'camera', 'cyan'],
  ['posts', 'Посты, фото и видео', 'image', 'violet'],
  ['music', 'Музыка', 'music', 'pink'],
  ['gifts', 'Подарки', 'gift', 'orange'],
  ['birthday', 'День рождения', 'star', 'red'],
  ['friends', 'Список друзей', 'users', 'green'],
  ['last_seen', 'Время захода', 'clock', 'blue'],
];
const DO: Rule[] = [
  ['messages', 'Писать мне', 'chat', 'cyan'],
  ['calls', 'Звонить мне', 'phone', 'green'],
  ['groups', 'Добавлять в группы и каналы', 'group', 'violet'],
  ['forwards', 'Пересылка с ссылкой на меня', 'forward', 'blue'],
  ['discover', 'Найти меня по номеру и почте', 'search', 'grey'],
];

/** The switches, each with the part of the page in which it stands. */
const SWITCHED: Record<AccountSwitch, [part: 'profile' | 'see', label: string, sub: string, IconName, Tint]> = {
  closed: ['profile', 'Закрытый профиль', 'Не друзья увидят только имя, логин и фото', 'lock', 'blue'],
  hide_birth_year: ['see', 'Скрывать год рождения', 'Другие увидят только день и месяц', 'eyeOff', 'grey'],
};

/**
 * Picks the switches for one part of the page; flatMap drops the others because they give an empty
 * array. 'profile' yields the row for closed, 'see' the one for hide_birth_year. The Record type
 * on SWITCHED makes a new AccountSwitch without an entry a compile error.
 */
const switches = (part: 'profile' | 'see'): Html[] =>
  (Object.keys(SWITCHED) as AccountSwitch[]).flatMap((key) => {
    const [at, label, sub, icon, tint] = SWITCHED[key];
    return at === part ? accountToggle(key, label, { sub, icon, tint }) : [];
  });

/**
 * The rows share the action 'rule' and are told apart by id, so a rule added to a table needs no
 * handler of its own. The value on the right is the present audience from privacyLabel().
 */
const rules = (title: string, list: readonly Rule[]): Html =>
  html`
    <h2 class="section">${title}</h2>
    <div class="list set-rules">${list.map(([rule, label, icon, tint]) => row('rule', label, { icon, tint, id: rule, value: privacyLabel(rule) }))}</div>`;

/**
 * The note under the first switch follows privacyNow().closed, so it has to be drawn again
 * together with the switch to stay true.
 */
const content = (): Html => html`
  ${hero('lock', 'blue', 'Решите, кто видит ваш профиль, фото, музыку и подарки')}
  <div class="list">${switches('profile')}</div>
  <p class="note">${
    privacyNow().closed
      ? '🔒 Профиль закрыт: посты, музыка, подарки, друзья и день рождения видны только друзьям.'
      : 'В закрытом профиле остальное увидят только ваши друзья.'
  }</p>
  ${rules('Кто видит', SEE)}
  <div class="list set-after">${switches('see')}</div>
  ${rules('Кто может', DO)}
  <div class="set-after"></div>
  ${listOf(lead('blacklist', 'Чёрный список', { icon: 'block', tint: 'red', sub: 'Заблокированные пользователи' }))}`;

export function privacyPage(): void {
  subPage('Конфиденциальность', content, {
    ...leads,
    // The cast holds because the id was written by rules() from a PrivacyRule.
    rule: ({ dataset }) => void privacyKeyPage(dataset.id as PrivacyRule),
  });
}
