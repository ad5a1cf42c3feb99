/*
 * Draws the hosting panel from the shared studio state and turns clicks, switches and submitted
 * forms into requests. Painting reads the settings through `wished`, so a value the user has just
 * chosen can show before the record confirms it. The listeners sit on the panel element itself,
 * not on the cards, and so outlast a redraw. The returned methods let other parts of the studio
 * repaint the panel or start its project actions.
 */
import { wish, wished } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { confirmDlg } from '#kit/dialog';
import { $, html } from '#kit/html';
import { openOutside } from '#kit/outside';
import { redraw } from '#kit/redraw';
import { toast } from '#kit/toast';
import type { Hosting, Studio } from '../studio';
import { exportZip, importZip } from './archive';
import { addressCard, PROJECT, processCard, variablesCard } from './cards';
import './hosting.css';
import { templates } from './templates';

const SETTINGS = 'script/settings';

type Setting = 'site' | 'autorestart' | 'entry';

/** The bot's process, addresses and settings. */
export function hostingPanel(studio: Studio, panel: HTMLElement): Hosting {
  const { bot, state, signal } = studio;
  // `wish` and `wished` meet under this key. The bot's id in it keeps the settings of different
  // bots apart.
  const thing = (key: Setting) => `${key} of bot ${bot.id}`;

  const paintHost = () => {
    const { info, files } = state;
    if (!info) return;
    const now = <K extends Setting>(key: K) => wished(thing(key), info[key]);
    const entry = now('entry');
    // Offers `.js` and `.cjs` files outside `public/`: `src/a.cjs` passes, `public/app.js` and
    // `lib.mjs` don't.
    const scripts = (files ?? [])
      .filter(({ path, dir }) => !dir && /\.c?js$/.test(path) && !path.startsWith('public/'))
      .map(({ path }) => path);
    // Before the file list has loaded, or without a suitable file, the current main file is the
    // one option, so the select isn't empty.
    if (!scripts.length) scripts.push(entry);
    redraw(
      panel,
      html`${processCard(info)}${addressCard(info, { site: now('site'), autorestart: now('autorestart'), entry, scripts })}
        ${variablesCard(info)}${PROJECT}`,
    );
    // Once the user has picked an option, the `selected` attribute no longer moves the selection
    // of a select that stays in the page. Setting the property does.
    $<HTMLSelectElement>('select', panel)!.value = entry;
  };

  // Needs a loaded record, which holds for the controls because they are painted only from one.
  // Errors are shown here and not passed on, so callers can drop the promise.
  const set = async <K extends Setting>(key: K, to: NonNullable<typeof state.info>[K], said: string) => {
    try {
      const answer = await wish(thing(key), {
        from: state.info![key],
        to,
        send: () => studio.change(SETTINGS, { [key]: to }),
        show: paintHost,
      });
      if (answer) toast(said);
    } catch (error) {
      showError(error);
    }
  };
  // Flips the value on display, not the recorded one: a second tap before the first answer turns
  // the switch back.
  const turn = (key: 'site' | 'autorestart') => void set(key, !wished(thing(key), state.info![key]), 'Сохранено');

  const forget = async (button: HTMLElement) => {
    const name = button.dataset.id!;
    if (!(await confirmDlg('Удалить переменную?', name, 'Удалить', true))) return;
    // Null in place of a text asks for the variable to be removed.
    await busy(button, () => studio.change(SETTINGS, { env: { [name]: null } }));
  };
  const add = (form: HTMLFormElement) => {
    // `form.elements` contains the button as well, hence the filter. The typed values are kept to
    // compare with the fields after the request.
    const fields = [...form.elements].filter((field) => field instanceof HTMLInputElement);
    const typed = fields.map(({ value }) => value);
    const name = typed[0].trim();
    // An empty name or one that begins with a digit is refused: `2FA` fails, `API_KEY` and `_x1`
    // pass. Only the name is trimmed; the value goes out as typed.
    if (!/^[a-z_]\w*$/i.test(name)) return toast('Имя: латиница, цифры и _');
    return busy($('.btn', form), async () => {
      await studio.change(SETTINGS, { env: { [name]: typed[1] } });
      // A field that has changed during the request already holds the next variable.
      for (const [i, field] of fields.entries()) if (field.value === typed[i]) field.value = '';
      toast('Сохранено — перезапустите бота');
    });
  };

  onActs(
    panel,
    {
      copy: ({ dataset }) => copyText(dataset.id!),
      site(_, event) {
        event.preventDefault();
        openOutside(state.info!.site_url);
      },
      'site-on': () => turn('site'),
      autorestart: () => turn('autorestart'),
      forget: (button) => forget(button),
      export: (button) => void busy(button, () => exportZip(studio)),
      import: () => importZip(studio),
      templates: () => templates(studio),
      docs: studio.docs,
    },
    { signal },
  );
  // The text fields for variables fire `change` as well, so anything but the select is ignored. As
  // `set` handles its own errors, the file list is read again even after a failed change.
  panel.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLSelectElement)
      void set('entry', target.value, `Главный файл: ${target.value}`).then(() => studio.loadFiles());
  });
  // Otherwise the browser would submit the form itself and leave the page.
  panel.addEventListener('submit', (event) => {
    event.preventDefault();
    void add(event.target as HTMLFormElement);
  });

  return { paintHost, exportZip: () => exportZip(studio), importZip: () => importZip(studio), templates: () => templates(studio) };
}
