/*
 * Draws the page for notifications and sounds, whose lower part depends on where the app runs: a
 * desktop shell gets the downloads folder, another native shell gets the background settings, and
 * a browser gets neither. Taps on the page's own rows save a setting, open the sound picker or
 * call the native side, while the microphone row comes from the shared leads. The push block is
 * loaded separately and added when it is ready.
 */
import { subPage, toggle } from '#components/subpage';
import { hasNative, native } from '#core/platform';
import { saveSettings, settings } from '#core/settings';
import { showError } from '#kit/actions';
import { $, type Html, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { flip, row, switchRow, type Tint } from '#kit/rows';
import { pushBlock } from '#screens';
import { lead, leads, listOf } from './leads';
import { type SoundKind, soundName, soundPicker } from './sounds';
import './settings.css';

/**
 * The sound rows share one action, 'sound', and differ by id; the handler reads the kind back from
 * dataset.id. The subtitle is the name of the sound chosen at the time of drawing.
 */
const soundRow = (kind: SoundKind, label: string, icon: IconName, tint: Tint): Html =>
  row('sound', label, { id: kind, icon, tint, sub: soundName(kind) });

/** Settings of the Android application. */
const background = (): Html => html`
  <p class="note">Звук уведомлений в шторке Android задаётся в настройках канала уведомлений телефона.</p>
  <h2 class="section">Фоновая работа</h2>
  <div class="list">
    ${switchRow('alive', 'Работа в фоне', settings.keepAlive, { icon: 'bell', tint: 'green', sub: 'Получать сообщения и звонки, когда приложение свёрнуто' })}
    ${
      hasNative('requestIgnoreBattery') &&
      row('battery', 'Не ограничивать в фоне', { icon: 'flame', tint: 'orange', sub: 'Чтобы сообщения и звонки приходили всегда' })
    }
    ${
      hasNative('openFullScreenSettings') &&
      row('lockcall', 'Звонки поверх блокировки', { icon: 'phone', tint: 'blue', sub: 'Входящий звонок на заблокированном экране' })
    }
  </div>`;

/**
 * Can be a constant because nothing in it depends on settings, whereas background() is a function
 * so that the keepAlive switch shows the current value at each drawing.
 */
const computer = html`
  <h2 class="section">Компьютер</h2>
  <div class="list">${row('downloads', 'Папка загрузок', {
    icon: 'folder',
    tint: 'blue',
    sub: 'Загрузки\\vantiro-org — фото, видео и файлы из чатов',
  })}</div>`;

const content = (): Html => html`
  <div class="list">
    ${toggle('sounds', 'Звуки', { icon: 'speaker', tint: 'red', sub: 'Звук сообщений и звонков' })}
    ${toggle('vibrate', 'Вибрация', { icon: 'vibrate', tint: 'violet' })}
    ${toggle('preview', 'Показывать текст', { icon: 'eye', tint: 'blue', sub: 'Текст сообщения в уведомлении' })}
  </div>
  <h2 class="section">Звуки</h2>
  ${listOf(
    soundRow('msg', 'Звук сообщения', 'bell', 'orange'),
    soundRow('ring', 'Мелодия звонка', 'phone', 'green'),
    lead('voiceset', 'Микрофон и динамики', {
      icon: 'mic',
      tint: 'cyan',
      sub: 'Устройства, проверка микрофона, горячие клавиши, рация',
    }),
    soundRow('notify', 'Звук уведомлений', 'sparkles', 'pink'),
  )}
  ${window.QuorvexNative && (window.QuorvexNative.isDesktop ? computer : background())}
  <div class="set-push" data-keep></div>`;

export function notifyPage(): void {
  const { body } = subPage('Уведомления и звуки', content, {
    ...leads,
    alive(element) {
      // flip() turns the switch and returns its new state. That one value goes both to the saved
      // settings and to the native side, which keeps the two in step.
      const keepAlive = flip(element);
      saveSettings({ keepAlive });
      native('setKeepAlive', keepAlive);
    },
    sound: ({ dataset }) => soundPicker(dataset.id as SoundKind),
    // The rows for this action and the next are drawn just when hasNative() finds the method, so
    // the calls aren't checked again here.
    battery: () => native('requestIgnoreBattery'),
    lockcall: () => native('openFullScreenSettings'),
    downloads: () => native('openDownloads'),
  });
  // The page is shown without waiting for this block; its empty place is already in the body, and
  // a failure to build it is reported while the rest of the page stays usable.
  pushBlock().then((block) => $('.set-push', body)!.append(block), showError);
}
