/*
 * Draws the page for text size, contrast, motion and data saving, and writes what the user picks
 * into the shared settings. What is shown comes from those settings, with one exception: while the
 * interface slider is dragged, its value is held in the page and only the sample text follows it.
 * Releasing the slider drops the held value and saves. The two radio groups are marked to be kept
 * in the page, so a callback given to `subPage` brings them back in line with the settings.
 */
import { sliderRow } from '#components/looks';
import { subPage, toggle } from '#components/subpage';
import { network, type Settings, saverActive, saveSettings, settings } from '#core/settings';
import { type Choices, choices } from '#kit/choices';
import { $, type Html, html } from '#kit/html';
import { choiceRow } from '#kit/rows';
import { scale } from '#kit/scale';
import { toast } from '#kit/toast';
import './accessibility.css';

/**
 * Each percentage lies on a step of the slider, which runs from 80 to 160 by 5, so the slider can
 * show any preset. A value between presets, such as 105, leaves every chip unchecked when the page
 * is first drawn.
 */
const SCALES: [percent: number, label: string][] = [
  [85, 'Мелкий'],
  [100, 'Обычный'],
  [115, 'Крупный'],
  [130, 'Очень крупный'],
  [150, 'Максимальный'],
];

const SAVING: [mode: Settings['dataSaver'], label: string, about: string][] = [
  ['off', 'Выключена', 'Фото и видео загружаются сразу'],
  ['mobile', 'В мобильной сети', 'Экономить, когда нет Wi‑Fi или включён «экономный режим»'],
  ['always', 'Всегда', 'Медиа загружаются только по нажатию'],
];

function savingNow(): string {
  const now = saverActive()
    ? '🟢 Экономия сейчас включена: фото, видео, карты и GIF загружаются по нажатию.'
    : 'Сейчас экономия не действует.';
  // Where the browser tells nothing about the connection, the sentence about the network is left
  // out.
  if (!network?.effectiveType) return now;
  // `effectiveType` is a class of speed, not a kind of link: a cable may be reported as "4g", and
  // is then shown as such.
  const kind = network.type === 'cellular' ? 'мобильная' : network.type === 'wifi' ? 'Wi‑Fi' : network.effectiveType;
  return `${now} Сеть: ${kind}.`;
}

/** `uiScale` is the slider's value. The page itself is scaled only when the slider is released: it would move away from the finger. */
const content = (uiScale: number): Html => html`
  <h2 class="section">Размер текста</h2>
  <div class="list">
    ${sliderRow('uiScale', 'Весь интерфейс', uiScale, { min: 80, max: 160, step: 5, unit: '%', title: 'Масштаб интерфейса, процентов' })}
    <div class="chips access-scales" role="radiogroup" aria-label="Готовые размеры" data-keep>${SCALES.map(
      ([percent, label]) =>
        html`<button type="button" class="chip" role="radio" data-value="${percent}" aria-checked="${percent === settings.uiScale}">${label}</button>`,
    )}</div>
    <p class="access-sample" ${uiScale !== settings.uiScale && html`style="font-size:${Math.round((16 * uiScale) / 100 / scale())}px"`}>Пример текста: Привет! Как дела? 👋</p>
  </div>
  <div class="list access-next">
    ${sliderRow('fontSize', 'Сообщения в чатах', settings.fontSize, { min: 13, max: 24, title: 'Размер текста сообщений' })}
  </div>
  <h2 class="section">Зрение и движение</h2>
  <div class="list">
    ${toggle('contrast', 'Высокая контрастность', { sub: 'Ярче текст и границы элементов' })}
    ${toggle('reduceMotion', 'Уменьшить движение', { sub: 'Без анимаций и эффектов' })}
    ${toggle('zoomable', 'Масштабирование жестами', { sub: 'Увеличивать экран двумя пальцами' })}
  </div>
  <p class="note">Кнопки и сообщения подписаны для экранных дикторов — TalkBack на Android, VoiceOver на iPhone и Mac, NVDA и «Экранного диктора» в Windows. Управлять можно и с клавиатуры: Tab, Enter, Esc.</p>
  <h2 class="section">Экономия трафика</h2>
  <div class="list access-saving" role="radiogroup" aria-label="Режим экономии трафика" data-keep>${SAVING.map(([mode, label, sub]) =>
    choiceRow(mode, label, mode === settings.dataSaver, { sub }),
  )}</div>
  <div class="list access-next">
    ${toggle('saverUpload', 'Отправлять фото в меньшем размере', { sub: 'Меньше трафика при отправке' })}
    ${toggle('autoplayGif', 'Автовоспроиз\u00ADведение GIF и видео')}
  </div>
  <p class="note">${savingNow()}</p>`;

/** The setting may have been changed by a slider or in another tab. */
const follow = (group: Choices | undefined, value: string): void => {
  // Undefined is accepted because both groups are created only after `subPage` has returned.
  if (group && group.value !== value) group.choose(value);
};

export function a11yPage(): void {
  let scales: Choices | undefined;
  let saving: Choices | undefined;
  // The slider's value between its first move and its release, undefined at other times.
  let held: number | undefined;
  // While the held value differs from the setting, the sample gets its own size, divided by the
  // scale that the page already has: at 150 with `scale()` at 1.25, 16 × 1.5 / 1.25 = 19.2, so
  // 19px.
  const render = () => content(held ?? settings.uiScale);
  const { body, signal, draw } = subPage('Доступность и трафик', render, {}, () => {
    follow(scales, String(settings.uiScale));
    follow(saving, settings.dataSaver);
  });
  scales = choices($('.access-scales', body)!, (percent) => saveSettings({ uiScale: Number(percent) }));
  saving = choices($('.access-saving', body)!, (mode) => {
    saveSettings({ dataSaver: mode as Settings['dataSaver'] });
    toast(mode === 'off' ? 'Экономия трафика выключена' : 'Экономия трафика включена');
  });

  body.addEventListener(
    'input',
    ({ target }) => {
      const { name, valueAsNumber: value } = target as HTMLInputElement;
      // The size of messages is saved at every move, without waiting for the release.
      if (name === 'fontSize') return saveSettings({ fontSize: value });
      held = value;
      draw();
    },
    { signal },
  );
  body.addEventListener(
    'change',
    ({ target }) => {
      const { name, valueAsNumber: uiScale } = target as HTMLInputElement;
      if (name !== 'uiScale') return;
      // If the held value stayed, it would go on hiding the setting, and a later choice of a
      // preset would not move the slider.
      held = undefined;
      saveSettings({ uiScale });
    },
    { signal },
  );
}
