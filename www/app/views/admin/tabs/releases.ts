/*
 * Publishes and withdraws app releases for phones and for computers. `half` holds the common
 * course of events, and a `Half` object supplies what differs: addresses, fields, checks and
 * texts. The published release loads first, then the form appears; a file is uploaded and, for
 * phones, inspected; only then can the publish button be pressed. `order` checks the fields and
 * words the question, and after the request the release is loaded again. Each half keeps its own
 * `release` and its own counter of picked files, so the two don't affect each other.
 */
import { ago } from '#common/format';
import { LENGTHS } from '#common/limits';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { installedCode, installedName } from '#core/device/version';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { field } from '#kit/form';
import { $, type Html, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { flip, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { toned } from '../requests';
import type { StaffTab, Tab } from '../tab';
import { bump } from '../tables';
import { uploadField } from '../uploadfield';

/** A published release. Those for phones have a build number, those for computers only a version. */
interface Release {
  version_code?: number;
  version_name?: string;
  version?: string;
  size?: number;
  changelog?: string;
  mandatory?: boolean;
  created_at?: number;
}

/**
 * A missing size gives "0.0 МБ", and 5 242 880 bytes give "5.0 МБ".
 */
const mb = (bytes = 0): string => `${(bytes / 1_048_576).toFixed(1)} МБ`;

const published = (release: Release, sign: IconName, version: Html | string, more?: Html): Html => html`
  <div class="card adm-release">
    <span class="tile orange">${icon(sign, 28)}</span>
    <div class="grow">
      <b>Версия ${version}</b>
      <small>${release.mandatory ? toned('wait', 'обязательное') : toned('ok', 'по желанию')}${release.created_at && ` · ${ago(release.created_at)}`} · ${mb(release.size)}</small>
      ${release.changelog && html`<p tabindex="0">${release.changelog}</p>`}${more}
    </div>
    <button type="button" class="icon-btn danger" data-act="withdraw" title="Снять" aria-label="Снять">${icon('trash', 20)}</button>
  </div>`;

const notes = (mandatory: string): Html => html`
  <div class="wide">${field('changelog', 'Что нового', { lines: true, max: LENGTHS.changelog })}</div>
  ${switchRow('mandatory', 'Обязательное обновление', false, { sub: mandatory })}`;

interface Half {
  /** The addresses for reading the published release, and for publishing or withdrawing one. */
  read: string;
  /**
   * One address serves both purposes: POST publishes and DELETE withdraws.
   */
  write: string;
  /** The frame about a new release. */
  news: 'ws:app_update' | 'ws:desktop_update';
  /** Draws the published release and the fields of the form. */
  content(release: Release | null): Html;
  file: Pick<Parameters<typeof uploadField>[0], 'title' | 'hint' | 'accept' | 'refuse' | 'failed'>;
  missing: string;
  /** Reads the version from the uploaded file. */
  inspect?(form: HTMLElement, url: string, size: string, release: Release | null, isLatest: () => boolean): Promise<string | undefined>;
  onPick?(form: HTMLElement, file: File): void;
  /** The request for publishing, and the question before it. A text means that something is wrong. */
  order(
    form: HTMLElement,
    mandatory: boolean,
    release: Release | null,
  ): { fields: object; question: [title: string, text: string, button: string] } | string;
  done: string;
  taking: [title: string, text: string];
}

/**
 * The name must be one that `content` of the same half puts in its form, because a missing field
 * isn't expected here.
 */
const input = (form: HTMLElement, name: string): HTMLInputElement => $<HTMLInputElement>(`[name="${name}"]`, form)!;

/** The published release, and the form for the next one. */
function half(options: Half, { signal }: Tab): HTMLElement {
  const el = h(html`<section class="adm-half adm-block"></section>`);
  let release: Release | null = null;
  const view = remote<Release | null>(el, {
    // The form shows only after this has loaded: otherwise an older release could replace a newer one.
    load: () => api.get<Release | null>(options.read, { signal }),
    draw(answer) {
      // An answer with neither a build number nor a version means that nothing is published.
      release = answer && (answer.version_code || answer.version) ? answer : null;
      // `data-keep` marks the form as the part that a redraw should leave in place, so typed text
      // and an uploaded file can survive news about a release. Comparing the element before and
      // after shows whether it was kept.
      const before = $('.adm-form', el);
      redraw(el, options.content(release));
      const form = $('.adm-form', el)!;
      // A kept form already has its upload field and handlers; binding it again would add a second
      // set of both.
      if (form !== before) bind(form);
    },
    waits: html`<span class="spin"></span>`,
    signal,
  });

  // Another staff member may publish a release meanwhile.
  for (const news of [options.news, 'resync'] as const) bus.on(news, () => void view.reload(), { signal });

  const bind = (form: HTMLElement) => {
    const publish = $<HTMLButtonElement>('[data-act="publish"]', form)!;
    const begin = latest();
    const file = uploadField({
      ...options.file,
      onPick(picked) {
        // Makes an inspection of the previous file outdated, even before the new upload has
        // finished.
        begin();
        publish.disabled = true;
        // Undoes the locks that `inspect` put on the fields for the previous file.
        for (const field of form.querySelectorAll('input')) field.readOnly = false;
        options.onPick?.(form, picked);
      },
      done: (result, picked) => `${mb(result.size || picked.size)} · загружено, нажмите чтобы заменить`,
      async onDone({ url, size }, picked) {
        const current = begin();
        // The button is disabled until the fields have the values of the new file.
        try {
          // Computers have no `inspect`, so for them the button is enabled as soon as the upload
          // is done.
          const found = await options.inspect?.(form, url, mb(size || picked.size), release, current);
          // Another file was picked during the inspection. The button stays disabled, and the
          // upload of that file will enable it.
          if (!current()) return;
          if (found) file.showHint(found);
        } catch (error) {
          showError(error);
          // A file that couldn't be inspected is removed, and the button remains disabled. If
          // another file has been picked since, it must not be removed in its place.
          if (current()) file.clear();
          return;
        }
        publish.disabled = false;
      },
      signal,
    });
    form.prepend(file.el);
    onActs(form, {
      mandatory: (row) => void flip(row),
      publish: () =>
        void busy(publish, async () => {
          const result = await file.result();
          if (!result) return toast(options.missing);
          // The attribute on the switch is the only place where its position is kept; `flip`
          // changes it on a click.
          const mandatory = $('[data-act="mandatory"]', form)!.ariaChecked === 'true';
          // `release` is read at the moment of the click, so a release that a colleague published
          // while the form was open is taken into account.
          const order = options.order(form, mandatory, release);
          if (typeof order === 'string') return toast(order);
          // The tab may be closed while the question is open; then nothing is sent, even if the
          // answer was yes.
          if (!(await confirmDlg(...order.question)) || signal.aborted) return;
          const { url, size } = result;
          // `order.fields` brings the version in the form that this half's address expects. The
          // rest is common to both.
          await api.post(options.write, { ...order.fields, url, size, mandatory, changelog: input(form, 'changelog').value.trim() });
          toast(options.done);
          await view.reload(true);
        }),
    });
  };
  onActs(el, {
    withdraw: (button) =>
      void busy(button, async () => {
        if (!(await confirmDlg(...options.taking, 'Снять', true)) || signal.aborted) return;
        await api.del(options.write);
        // Draws the half again without the withdrawn release.
        await view.reload(true);
      }),
  });
  return el;
}

const publishButton = (label: string): Html =>
  html`<button type="button" class="btn primary" data-act="publish" disabled>${icon('send', 20)}${label}</button>`;

const PHONES: Half = {
  read: '/api/app/latest',
  write: '/api/admin/app-release',
  news: 'ws:app_update',
  content(release) {
    const own = installedCode();
    // Suggests the next build number: 42 after a published 41. With nothing published it is one
    // more than the installed build, but at least 13.
    const code = release ? release.version_code! + 1 : Math.max(13, own + 1);
    const installed = own ? ` (у вас сейчас ${own}${installedName() && `, ${installedName()}`})` : '';
    return html`
      ${
        release &&
        html`<h2 class="section">Опубликовано сейчас</h2>
          ${published(release, 'appUpdate', html`${release.version_name} <small>(${release.version_code})</small>`)}`
      }
      <h2 class="section">Выпустить обновление</h2>
      <div class="card adm-form" data-keep="form">
        ${field('version', 'Версия (например 1.8.1)', { value: release ? bump(release.version_name) : '1.8.0', max: LENGTHS.version, plain: true })}
        ${field('code', 'versionCode', { value: code, inputmode: 'numeric', max: 12 })}
        ${notes('Без обновления приложением нельзя будет пользоваться')}
        <p class="note">Версия и versionCode считываются из APK автоматически. versionCode должен быть больше, чем в установленном приложении${installed}. Его меняют в android/app/build.gradle.kts перед сборкой.</p>
        ${publishButton('Опубликовать обновление')}
      </div>`;
  },
  file: {
    title: 'Выбрать APK-файл',
    hint: 'Соберите APK в Android Studio и загрузите сюда',
    accept: '.apk,application/vnd.android.package-archive',
    refuse: ({ name }) => !/\.apk$/i.test(name) && 'Нужен файл .apk',
    failed: 'Ошибка загрузки, попробуйте ещё раз',
  },
  missing: 'Сначала загрузите APK',
  async inspect(form, url, size, release, isLatest) {
    const { version_code, version_name } = await api.post<{ version_code: number; version_name: string }>('/api/admin/apk-info', { url });
    // Checked before any field is written, since by now the fields may belong to a newer file.
    if (!isLatest()) return undefined;
    const [version, code] = [input(form, 'version'), input(form, 'code')];
    if (version_name) version.value = version_name;
    // A name found in the APK is locked so that it can't differ from the file. Without one the
    // field stays open for typing, while the build number below is locked in any case.
    version.readOnly = !!version_name;
    code.value = String(version_code);
    code.readOnly = true;
    const [before, own] = [release?.version_code ?? 0, installedCode()];
    // These messages only warn and don't stop the publishing. With 41 published, an APK with 41
    // gets the first one. With 41 published and 45 installed, an APK with 43 gets the second.
    if (release && version_code <= before)
      toast(
        `В этом APK versionCode ${version_code} — он не больше опубликованного (${before}). Увеличьте versionCode в build.gradle.kts и пересоберите.`,
        6000,
      );
    else if (own && version_code <= own) toast(`В этом APK versionCode ${version_code}, а у вас уже установлен ${own}`, 6000);
    // Becomes the hint of the upload field.
    return `${size} · в APK версия ${version_name} (${version_code})`;
  },
  order(form, mandatory, release) {
    const [version_name, version_code] = [input(form, 'version').value.trim(), Number(input(form, 'code').value)];
    // Written as a negated comparison so that `NaN` is refused too: "12a" is not greater than 0,
    // and neither is an empty field, which converts to 0.
    if (!version_name || !(version_code > 0)) return 'Укажите версию и versionCode';
    const effect = mandatory
      ? 'Обязательное — пользователи не смогут пользоваться старой версией.'
      : 'Пользователи смогут обновиться по желанию.';
    // Adds a line to the question if the published build is higher, for example 42 against 41.
    // Equal numbers add nothing, and the choice is left to the user.
    const newer =
      release && release.version_code! > version_code
        ? `\nСейчас опубликована более новая: ${release.version_name} (${release.version_code})`
        : '';
    return {
      fields: { version_name, version_code },
      question: ['Опубликовать обновление?', `Версия ${version_name} (${version_code})\n${effect}${newer}`, 'Опубликовать'],
    };
  },
  done: 'Обновление опубликовано 🚀',
  taking: ['Снять обновление?', 'Пользователям перестанет предлагаться эта версия.'],
};

const COMPUTERS: Half = {
  read: '/api/app/desktop',
  write: '/api/admin/desktop-release',
  news: 'ws:desktop_update',
  // The link gets the origin only if that begins with "http"; elsewhere just the path is shown.
  // The form has no field for a build number, since computer releases go by version alone.
  content: (release) => html`
    <h2 class="section">${icon('desktop', 20)}Компьютер (Windows)</h2>
    ${
      release
        ? published(
            release,
            'desktop',
            release.version!,
            html`<small class="adm-link">Ссылка на сайте: ${location.origin.startsWith('http') && location.origin}/download/vantiro-setup.exe</small>`,
          )
        : html`<p class="note">Версия для компьютера ещё не выпущена — кнопка «Скачать для Windows» на сайте появится после публикации.</p>`
    }
    <div class="card adm-form" data-keep="form">
      ${field('version', 'Версия (например 1.9.0)', { value: release ? bump(release.version) : '1.9.0', max: LENGTHS.version, plain: true })}
      ${notes('Программа будет настойчиво предлагать обновиться')}
      ${publishButton('Выпустить для компьютера')}
    </div>`,
  file: {
    title: 'Выбрать установщик .exe',
    hint: 'Vantiro-Setup-x.x.x.exe, его собирает npm run dist',
    accept: '.exe,.zip,application/x-msdownload,application/zip',
    refuse: ({ name }) => !/\.(?:exe|zip)$/i.test(name) && 'Нужен установщик .exe',
    failed: 'Ошибка загрузки, попробуйте ещё раз',
  },
  missing: 'Сначала загрузите установщик',
  onPick(form, { name }) {
    const [version] = /\d+\.\d+\.\d+/.exec(name) ?? [];
    // Takes the first group of three numbers in the file name: "Vantiro-Setup-1.9.2.exe" fills in
    // 1.9.2. Other names leave the field alone, and it can be edited in both cases.
    if (version) input(form, 'version').value = version;
  },
  order(form) {
    const version = input(form, 'version').value.trim();
    // Exactly three numbers are accepted, so "1.9" and "1.9.0-beta" are both refused.
    if (!/^\d+\.\d+\.\d+$/.test(version)) return 'Версия в формате 1.9.0';
    const text = `Версия ${version}. Установленные программы предложат обновиться, на сайте появится новая ссылка.`;
    return { fields: { version }, question: ['Выпустить обновление для компьютера?', text, 'Выпустить'] };
  },
  done: 'Обновление для компьютера выпущено 🚀',
  taking: ['Снять версию для компьютера?', 'Кнопка на сайте пропадёт (если на сервере нет файла в data/desktop).'],
};

/** Releases for phones and computers. */
function appUpdates(box: HTMLElement, tab: Tab): void {
  box.replaceChildren(half(PHONES, tab), half(COMPUTERS, tab));
}

export default {
  key: 'app',
  title: 'Обновления',
  icon: 'appUpdate',
  sub: 'Выпуск версий для Android и Windows',
  place: ['Система', 2],
  duty: 'service',
  draw: appUpdates,
} satisfies StaffTab;
