/*
 * Names the chosen sound for messages, calls and other notices, and lets the user change it in a
 * sheet. CHOICES ties each kind to its presets, its default and the two settings it uses, so both
 * exported functions work from the same table. A newly chosen row is saved and played. An upload
 * goes through ownSound, is saved together with the choice, and only then is shown in the list.
 * The choice itself lives in settings alone, and is read again at each drawing.
 */
import { saveIfFits, saveSettings, settings } from '#core/settings';
import { onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { dataAddress, pickFiles } from '#kit/files';
import { $, fill, html } from '#kit/html';
import { icon } from '#kit/icons';
import { choiceRow } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { MSG_SOUNDS, previewSound, RINGTONES, type TonePreset } from '#kit/sounds';
import { toast } from '#kit/toast';

interface SoundChoice {
  title: string;
  presets: Record<string, TonePreset>;
  /** The default sound. */
  usual: string;
  setting: 'msgSound' | 'ringSound' | 'notifySound';
  /** The user's own sound file. Messages and other notices share one. */
  file: 'msgCustom' | 'ringCustom';
  own: string;
}

/**
 * The usual key must be one of the kind's presets, since soundName reads its name without a check.
 * With satisfies the shape is checked but the exact keys stay known, and SoundKind is made from
 * them.
 */
const CHOICES = {
  msg: { title: 'Звук сообщения', presets: MSG_SOUNDS, usual: 'classic', setting: 'msgSound', file: 'msgCustom', own: 'Свой звук' },
  ring: { title: 'Мелодия звонка', presets: RINGTONES, usual: 'classic', setting: 'ringSound', file: 'ringCustom', own: 'Своя мелодия' },
  notify: { title: 'Звук уведомлений', presets: MSG_SOUNDS, usual: 'chime', setting: 'notifySound', file: 'msgCustom', own: 'Свой звук' },
} satisfies Record<string, SoundChoice>;

export type SoundKind = keyof typeof CHOICES;

/** The name of the chosen sound. */
export function soundName(kind: SoundKind): string {
  const { presets, usual, setting, own }: SoundChoice = CHOICES[kind];
  const chosen = settings[setting] ?? usual;
  if (chosen === 'custom') return own;
  // A stored key that is not a preset falls back to the default: for msg, an unknown key gives the
  // name of 'classic'. Object.hasOwn also refuses inherited names such as 'toString'.
  return presets[Object.hasOwn(presets, chosen) ? chosen : usual].name ?? '';
}

/**
 * In bytes, 1,048,576. A file of exactly this size still passes.
 */
const LARGEST = 1 << 20;

/**
 * Null means that there is nothing to save: no file was picked, or it was too large. Only the
 * second case shows a message.
 */
async function ownSound(): Promise<string | null> {
  const [file] = await pickFiles('audio/*');
  if (!file) return null;
  if (file.size <= LARGEST) return dataAddress(file);
  toast('Файл больше 1 МБ');
  return null;
}

/** Lets the user choose a sound. Each choice is played. */
export function soundPicker(kind: SoundKind): void {
  const { title, presets, usual, setting, file, own }: SoundChoice = CHOICES[kind];
  const chosen = () => settings[setting] ?? usual;
  const play = (key: string) => previewSound(kind === 'ring' ? 'call' : 'msg', key);
  const silence = kind === 'ring' ? 'vibrate' : 'bellOff';
  const { body } = sheet({
    title,
    body: html`
      <div class="set-sounds" role="radiogroup" aria-label="${title}"></div>
      <div class="set-own"></div>`,
  });
  const list = $('.set-sounds', body)!;
  const upload = $('.set-own', body)!;
  const draw = () => {
    const row = (key: string, name: string | undefined) =>
      choiceRow(key, name, key === chosen(), { icon: key === 'none' ? silence : 'music', tint: key === 'none' ? 'grey' : 'orange' });
    // The user's own sound has a row only once its file is stored. As msg and notify share
    // msgCustom, a file uploaded for one is offered for the other too.
    fill(list, html`${Object.entries(presets).map(([key, { name }]) => row(key, name))}${settings[file] && row('custom', own)}`);
    fill(
      upload,
      html`
      <button type="button" class="item" data-act="upload">
        <span class="tile blue">${icon('upload', 20)}</span>
        <span class="grow">${settings[file] ? 'Загрузить другой звук' : 'Загрузить свой звук'}<small>MP3 или OGG до 1 МБ</small></span>
      </button>`,
    );
  };
  draw();

  // Tapping the selected sound plays it again.
  list.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('[aria-checked="true"]');
    if (row) play(row.dataset.value!);
  });
  const group = choices(list, (key) => {
    saveSettings({ [setting]: key });
    play(key);
  });
  onActs(upload, {
    upload: async () => {
      const sound = await ownSound();
      if (!sound) return;
      if (!saveIfFits({ [setting]: 'custom', [file]: sound })) return toast('Файл слишком большой');
      // Before the first upload the list has no 'custom' row, so it must be drawn before the group
      // is told to choose it.
      draw();
      group.choose('custom');
      play('custom');
    },
  });
}
