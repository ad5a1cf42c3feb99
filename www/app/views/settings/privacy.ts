import { hero } from '#components/hero';
import { privacyLabel } from '#components/privacylabel';
import { subPage } from '#components/subpage';
import { privacyNow, setPrivacy } from '#core/account/changeme';
import type { PrivacyRule } from '#core/types';
import { showError } from '#kit/actions';
import { type Html, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { flip, row, switchRow, type Tint } from '#kit/rows';
import { privacyKeyPage } from '#screens';
import { lead, leads, listOf } from './leads';
import './settings.css';

type Rule = [PrivacyRule, label: string, IconName, Tint];

const SEE: Rule[] = [
  ['avatar', 'Фото профиля', 'camera', 'cyan'],
  ['posts', 'Записи, фото и видео', 'image', 'violet'],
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

const rules = (title: string, list: readonly Rule[]): Html =>
  html`
    <div class="section">${title}</div>
    <div class="list set-rules">${list.map(([rule, label, icon, tint]) => row('rule', label, { icon, tint, id: rule, value: privacyLabel(rule) }))}</div>`;

/** One of the switches that the service keeps. */
type Kept = 'closed' | 'hide_birth_year';

const kept = (key: Kept, label: string, sub: string, icon: IconName, tint: Tint): Html =>
  switchRow('keep', label, !!privacyNow()[key], { id: key, sub, icon, tint });

const content = (): Html => html`
  ${hero('lock', 'blue', 'Решите, кто видит ваш профиль, фото, музыку и подарки')}
  <div class="list">${kept('closed', 'Закрытый профиль', 'Не друзья увидят только имя, логин и фото', 'lock', 'blue')}</div>
  <p class="note">${
    privacyNow().closed
      ? '🔒 Профиль закрыт: записи, музыка, подарки, друзья и день рождения видны только друзьям.'
      : 'В закрытом профиле остальное увидят только ваши друзья.'
  }</p>
  ${rules('Кто видит', SEE)}
  <div class="list set-after">${kept('hide_birth_year', 'Скрывать год рождения', 'Другие увидят только день и месяц', 'eyeOff', 'grey')}</div>
  ${rules('Кто может', DO)}
  <div class="set-after"></div>
  ${listOf(lead('blacklist', 'Чёрный список', { icon: 'block', tint: 'red', sub: 'Заблокированные пользователи' }))}`;

export function privacyPage(): void {
  const { draw } = subPage('Конфиденциальность', content, {
    ...leads,
    rule: ({ dataset }) => void privacyKeyPage(dataset.id as PrivacyRule),
    keep(element) {
      setPrivacy(element.dataset.id as Kept, flip(element), draw).catch(showError);
    },
  });
}
