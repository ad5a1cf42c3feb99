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
  /** What sounds as long as nobody has chosen. */
  usual: string;
  setting: 'msgSound' | 'ringSound' | 'notifySound';
  /** Where a file of one's own lies. Messages and other notices share theirs. */
  file: 'msgCustom' | 'ringCustom';
  own: string;
}

const CHOICES = {
  msg: { title: 'Звук сообщения', presets: MSG_SOUNDS, usual: 'classic', setting: 'msgSound', file: 'msgCustom', own: 'Свой звук' },
  ring: { title: 'Мелодия звонка', presets: RINGTONES, usual: 'classic', setting: 'ringSound', file: 'ringCustom', own: 'Своя мелодия' },
  notify: { title: 'Звук уведомлений', presets: MSG_SOUNDS, usual: 'chime', setting: 'notifySound', file: 'msgCustom', own: 'Свой звук' },
} satisfies Record<string, SoundChoice>;

export type SoundKind = keyof typeof CHOICES;

/** The name of the sound that was chosen for something. */
export function soundName(kind: SoundKind): string {
  const { presets, usual, setting, own }: SoundChoice = CHOICES[kind];
  const chosen = settings[setting] ?? usual;
  if (chosen === 'custom') return own;
  return presets[Object.hasOwn(presets, chosen) ? chosen : usual].name ?? '';
}

const LARGEST = 1 << 20;

async function ownSound(): Promise<string | null> {
  const [file] = await pickFiles('audio/*');
  if (!file) return null;
  if (file.size <= LARGEST) return dataAddress(file);
  toast('Файл больше 1 МБ');
  return null;
}

/** Lets the user choose what is heard, each choice to be heard at once. */
export function soundPicker(kind: SoundKind): void {
  const { title, presets, usual, setting, file }: SoundChoice = CHOICES[kind];
  const chosen = () => settings[setting] ?? usual;
  const play = (key: string) => previewSound(kind === 'ring' ? 'call' : 'msg', key);
  const silence = kind === 'ring' ? 'vibrate' : 'bellOff';

  const { body } = sheet({
    title,
    body: html`
      <div class="set-sounds" role="radiogroup" aria-label="${title}">${Object.entries(presets).map(([key, { name }]) =>
        choiceRow(key, name, key === chosen(), { icon: key === 'none' ? silence : 'music', tint: key === 'none' ? 'grey' : 'orange' }),
      )}</div>
      <div class="set-own"></div>`,
  });
  const own = $('.set-own', body)!;
  const drawOwn = () => {
    const sub = settings[file] ? 'Загружен — нажмите, чтобы заменить' : 'MP3 или OGG до 1 МБ';
    fill(
      own,
      html`
      <button type="button" class="item" data-act="own" aria-pressed="${chosen() === 'custom'}">
        <span class="tile blue">${icon('upload', 20)}</span><span class="grow">Свой звук<small>${sub}</small></span>
        ${chosen() === 'custom' && icon('check', 22)}
      </button>`,
    );
  };
  const took = (key: string) => {
    drawOwn();
    play(key);
  };

  const list = $('.set-sounds', body)!;
  // Whoever taps the chosen one wants to hear it again.
  list.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('[aria-checked="true"]');
    if (row) play(row.dataset.value!);
  });
  const group = choices(list, (key) => {
    saveSettings({ [setting]: key });
    took(key);
  });
  onActs(own, {
    own: async () => {
      const sound = await ownSound();
      if (!sound) return;
      if (!saveIfFits({ [setting]: 'custom', [file]: sound })) return toast('Файл слишком большой');
      group.choose('custom');
      took('custom');
    },
  });
  drawOwn();
}
