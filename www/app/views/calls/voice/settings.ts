/*
 * Builds the sheet for voice settings and carries each change through to the running microphone
 * test and calls. The content is drawn from the stored preferences and a few fields of the class,
 * so handlers change that state and then draw again. Clicks arrive by their `data-act` name, while
 * sliders, selects and the checkbox arrive as `input` and `change` events; all are handled on the
 * sheet's body, which outlives the redraws. The sheet's signal ends whatever is still open: the
 * test, a key recording and the watch on devices.
 */
import { followSliders, sliderRow } from '#components/looks';
import { callsNow, running } from '#core/calls';
import { hasNative } from '#core/platform';
import { onActs } from '#kit/actions';
import { selectField } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { flip, switchRow } from '#kit/rows';
import { type Sheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { openDevices, stopAll } from '../media/devices';
import { keyLabel } from './keys';
import { testMic } from './mictest';
import { applySink, canChooseOutput, prefs, setPrefs, type VoicePrefs } from './prefs';
import { type Hotkey, recording, recordKey } from './recordkey';
import './voice.css';

/**
 * Each name serves both as the `data-act` of its row and as the key under which `turn` stores the
 * value. The overlay switch isn't among them, because the desktop application keeps its state.
 */
type Switch = 'ns' | 'ec' | 'agc' | 'sounds' | 'ptt' | 'hk_global';

/** All microphones and speakers. Browsers hide their names until the microphone was allowed: `ask` opens the prompt. */
async function listDevices(ask: boolean, signal: AbortSignal): Promise<MediaDeviceInfo[]> {
  const { mediaDevices } = navigator;
  try {
    const all = await mediaDevices.enumerateDevices();
    // One visible name shows that the microphone was allowed before, so no prompt is needed.
    // Without `ask`, the list may come back with empty names, which `choicesOf` replaces with
    // numbers.
    if (!ask || all.some(({ label }) => label)) return all;
    // The microphone is opened only for the permission. Its tracks are stopped at once, or it
    // would stay in use; the second listing then has the names.
    stopAll((await openDevices({ audio: true }, signal)).getTracks());
    return await mediaDevices.enumerateDevices();
  } catch {
    // A refused prompt ends here too, as does a browser without `mediaDevices`. The selects then
    // offer just the default.
    return [];
  }
}

/** The choices for one kind of device. The first is the system's default, and replaces the browser's own entries for it. */
function choicesOf(devices: MediaDeviceInfo[], kind: MediaDeviceKind, usual: string): [string, string][] {
  // Before permission, browsers report devices with an empty id, which couldn't be selected.
  // "default" and "communications" are aliases of devices that are listed anyway.
  const real = devices.filter((device) => device.kind === kind && !['', 'default', 'communications'].includes(device.deviceId));
  // Numbers count after the filter: from "default", "a" and "b" without names, "a" becomes number
  // 1 and "b" number 2. The empty value is what the preferences hold when no device was chosen.
  return [['', usual], ...real.map(({ deviceId, label }, at): [string, string] => [deviceId, label || `Устройство ${at + 1}`])];
}

function overlayOn(): boolean {
  try {
    // Only an explicit `false` means off. A missing method or an answer that can't be parsed
    // throws, and counts as on.
    return JSON.parse(window.QuorvexNative!.overlayGet!()).enabled !== false;
  } catch {
    return true;
  }
}

/** Returns whether the desktop application has accepted the setting. */
function setOverlay(enabled: boolean): boolean {
  try {
    window.QuorvexNative!.overlayConfig!(JSON.stringify({ enabled }));
    return true;
  } catch {
    return false;
  }
}

/** The sheet with the settings for microphone, speakers and hotkeys. */
class VoiceSheet {
  readonly shown: Sheet;
  /**
   * Empty until the first `list` ends, so the sheet first appears with the default choices alone.
   */
  private devices: MediaDeviceInfo[] = [];
  /** The running microphone test, and the player in which the user hears themselves. */
  private test: AbortController | null = null;
  private player: HTMLAudioElement | null = null;
  /**
   * The hotkey whose row waits for a key press, or null.
   */
  private records: Hotkey | null = null;

  constructor() {
    this.shown = sheet({ title: 'Голос и звук', full: true, body: html`<div class="voice-set"></div>` });
    const { body, signal } = this.shown;
    const switches: Switch[] = ['ns', 'ec', 'agc', 'sounds', 'ptt', 'hk_global'];
    onActs(body, {
      ...Object.fromEntries(switches.map((name) => [name, (element: HTMLElement) => this.turn(name, flip(element))])),
      // One button does both: whether `test` is set decides if a tap stops the test or starts it.
      test: () => (this.test ? this.stop() : void this.start()),
      key: ({ dataset }) => this.record(dataset.id as Hotkey),
      overlay(element) {
        const on = flip(element);
        if (setOverlay(on)) return toast(on ? 'Оверлей включён' : 'Оверлей выключен');
        // The switch was flipped before the application was asked. After a refusal, the second
        // flip puts it back.
        flip(element);
        toast('Не удалось переключить оверлей');
      },
    });
    followSliders(body);
    body.addEventListener('input', ({ target }) => {
      const { name, valueAsNumber } = target as HTMLInputElement;
      // `input` fires while the slider is being dragged, so the volume is heard at once. Other
      // fields fire it too, but they are handled on `change`.
      if (name !== 'vol') return;
      setPrefs({ vol: valueAsNumber });
      this.applyOutput();
    });
    body.addEventListener('change', ({ target }) => this.choose(target as HTMLInputElement | HTMLSelectElement));
    signal.addEventListener('abort', () => {
      this.stop();
      if (this.records) recording.stop?.();
    });
    this.draw();
  }

  async list(ask: boolean): Promise<void> {
    this.devices = await listDevices(ask, this.shown.signal);
    this.draw();
  }

  private choose(field: HTMLInputElement | HTMLSelectElement): void {
    const { name, value } = field;
    if (name === 'mic') {
      setPrefs({ mic: value });
      // The message appears only if a call got a new microphone. With no call running, the choice
      // is saved silently.
      void this.reopen().then((done) => done && toast('Микрофон переключён'));
    } else if (name === 'out') {
      setPrefs({ out: value });
      this.applyOutput();
      toast('Вывод звука переключён');
    } else if (name === 'loop' && this.player) this.player.muted = !(field as HTMLInputElement).checked;
  }

  private turn(name: Switch, on: boolean): void {
    setPrefs({ [name]: on });
    // These three are constraints for opening the microphone, so a running one has to be opened
    // again.
    if (name === 'ns' || name === 'ec' || name === 'agc') void this.reopen();
    // `sounds` needs no such step, since `sfx` reads the preference each time it plays.
    if (name === 'ptt' || name === 'hk_global') running.group?.applyKeys();
    // Turning `ptt` on or off adds or removes the row for its key.
    this.draw();
  }

  /** Applies the speaker and volume to the test and all running calls. */
  private applyOutput(): void {
    applySink(this.player);
    for (const call of callsNow()) call.applySinks();
  }

  /** Opens the microphone of the test and of running calls again. Returns whether a call has a new one. */
  private async reopen(): Promise<boolean> {
    // The test restarts without being awaited, and its outcome doesn't count in the result.
    // Without calls, `taken` is empty and the result is false.
    if (this.test) void this.start();
    const taken = await Promise.all(callsNow().map((call) => call.switchMic()));
    return taken.includes(true);
  }

  private async start(): Promise<void> {
    this.stop();
    // The controller also identifies this run. After each wait, comparing it with `this.test`
    // shows whether the run was stopped or replaced meanwhile.
    const test = new AbortController();
    this.test = test;
    this.draw();
    const meter = $('.voice-meter', this.shown.body)!;
    const show = (level: number) => {
      // The level is a fraction: 0.424 gives 42, for both the bar's width and the value read
      // aloud. It is written straight to the element, without a redraw for each measurement.
      const part = Math.round(level * 100);
      meter.style.setProperty('--v', `${part}%`);
      meter.ariaValueNow = String(part);
    };
    try {
      const player = await testMic(show, test.signal);
      // If another run has taken over, this player must not replace its player, or the checkbox
      // and the volume would act on the wrong one.
      if (this.test === test) this.player = player;
    } catch {
      // A run that was stopped or replaced fails silently; only the current one reports the
      // missing access.
      if (this.test !== test) return;
      this.stop();
      toast('Нет доступа к микрофону');
    }
  }

  private stop(): void {
    // Aborting ends the test through its signal, and clearing `test` makes `start` drop a result
    // that arrives late. Without a test, this just draws again.
    this.test?.abort();
    this.test = null;
    this.player = null;
    this.draw();
  }

  private record(name: Hotkey): void {
    recordKey(name, () => {
      this.records = null;
      running.group?.applyKeys();
      this.draw();
    });
    // Set after the call: should `recordKey` run the callback of an earlier recording while it
    // starts, that callback can't clear this new mark.
    this.records = name;
    this.draw();
  }

  /**
   * Draws the row of one hotkey. A tap brings `data-id` back to `record`; until a key is pressed,
   * the row shows a prompt in place of the saved combination.
   */
  private key(name: Hotkey, label: string, keys: VoicePrefs, sub?: string): Html {
    const records = this.records === name;
    return html`
      <button type="button" class="item" data-act="key" data-id="${name}">
        <span class="grow">${label}${sub && html`<small>${sub}</small>`}</span>
        <kbd class="${records && 'live'}">${records ? 'Нажмите клавишу…' : keyLabel(keys[name])}</kbd>
      </button>`;
  }

  private draw(): void {
    const { devices, test } = this;
    const now = prefs();
    // Decides both whether the switch for global hotkeys is offered and which note stands at the
    // bottom, so the two agree.
    const global = hasNative('setHotkeys');
    redraw(
      $('.voice-set', this.shown.body)!,
      html`
        ${selectField('mic', 'Микрофон', choicesOf(devices, 'audioinput', 'Микрофон по умолчанию'), now.mic)}
        <div class="voice-test">
          <button type="button" class="btn" data-act="test">${icon(test ? 'stop' : 'mic', 20)}${test ? 'Остановить проверку' : 'Проверить микрофон'}</button>
          <span class="voice-meter" data-keep="meter" role="meter" aria-label="Громкость" aria-valuemin="0" aria-valuemax="100" aria-valuenow="0"></span>
        </div>
        ${test && html`<label class="item"><input type="checkbox" class="check" name="loop"><span class="grow">Слышать себя (в наушниках)</span></label>`}
        ${
          canChooseOutput()
            ? selectField('out', 'Вывод звука (динамики, наушники)', choicesOf(devices, 'audiooutput', 'Динамик по умолчанию'), now.out)
            : html`<p class="note">Выбор динамиков доступен в программе для компьютера и браузере Chrome. На телефоне звук идёт в динамик или наушники автоматически.</p>`
        }
        ${sliderRow('vol', 'Громкость собеседников', now.vol, { min: 0, max: 100, unit: '%' })}
        <div class="list">
          ${switchRow('ns', 'Шумоподавление', now.ns, { sub: 'Убирает гул, клавиатуру, вентилятор' })}
          ${switchRow('ec', 'Эхоподавление', now.ec, { sub: 'Если вы без наушников' })}
          ${switchRow('agc', 'Автогромкость микрофона', now.agc)}
          ${switchRow('sounds', 'Звуки', now.sounds, { sub: 'Вход и выход из канала, микрофон вкл/выкл' })}
        </div>
        <h2 class="section">Горячие клавиши</h2>
        <div class="list">
          ${this.key('hk_mute', 'Микрофон вкл/выкл', now)}
          ${this.key('hk_deaf', 'Не слышать никого', now)}
          ${switchRow('ptt', 'Режим рации (push-to-talk)', now.ptt, { sub: 'Микрофон включён, только пока держите клавишу' })}
          ${now.ptt && this.key('hk_ptt', 'Клавиша рации', now, 'Можно боковую кнопку мыши')}
          ${global && switchRow('hk_global', 'Работают в играх', now.hk_global, { sub: 'Микрофон и «не слышать» переключаются, даже когда окно Vantiro свёрнуто' })}
          ${
            hasNative('overlayConfig') &&
            switchRow('overlay', 'Оверлей поверх игры', overlayOn(), {
              sub: 'Кто говорит и новые сообщения поверх игры. Shift+Ё — ответить, не сворачивая игру (игра в оконном или «полноэкранном оконном» режиме)',
            })
          }
        </div>
        <p class="note">${
          global
            ? 'Рация срабатывает, когда окно Vantiro активно. Клавиши микрофона и «не слышать» работают везде.'
            : 'Клавиши работают, когда окно Vantiro активно. В программе для Windows микрофон и «не слышать» переключаются даже из игры.'
        }</p>`,
    );
  }
}

/** Opens the sheet. Each change is saved at once and applies to running calls. */
export async function openVoiceSettings(): Promise<Sheet> {
  const voice = new VoiceSheet();
  const { signal } = voice.shown;
  // A headset was plugged in or out.
  navigator.mediaDevices?.addEventListener('devicechange', () => void voice.list(false), { signal });
  // The sheet is already visible while the browser's prompt is open. The listener above is added
  // first, so a headset plugged in during the prompt is noticed, and it passes false in order not
  // to prompt again.
  await voice.list(true);
  return voice.shown;
}
