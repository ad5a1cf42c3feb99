/*
 * Lets the user choose the app's icon on the home screen through the native bridge. The stored key
 * 'app_icon' is the record of what was last installed: it sets the mark when the page opens and
 * brings the mark back when a choice is refused or fails.
 */
import '#components/looks';
import { offerPremium } from '#components/offerpremium';
import { ls } from '#core/ls';
import { state } from '#core/state';
import { choices } from '#kit/choices';
import { $, html } from '#kit/html';
import { page } from '#kit/pages';
import { toast } from '#kit/toast';
import './settings.css';

/**
 * Must equal the folder in the glob below. Vite accepts only literal patterns there, so this
 * constant can't be used in it; it serves to rebuild the keys, as in FOLDER + '/steel.svg'.
 */
const FOLDER = '../../../assets/icons';
const PICTURES = import.meta.glob<string>('../../../assets/icons/*.svg', { query: '?url', import: 'default', eager: true });

/** The icons for the home screen. */
const APP_ICONS: Record<string, [label: string, picture: string]> = {
  default: ['Пламя', 'flame'],
  steel: ['Сталь', 'steel'],
  amber: ['Янтарь', 'amber'],
  outline: ['Контур', 'outline'],
  white: ['Белая', 'white'],
  neon: ['Неон', 'neon'],
  glass: ['Стекло', 'glass'],
  carbon: ['Карбон', 'carbon'],
  graphite: ['Графит', 'graphite'],
};

/**
 * A missing or unknown key falls back to 'default'. Object.hasOwn also refuses inherited names
 * such as 'constructor', which a plain lookup would find.
 */
function chosen(): string {
  const key = ls.text('app_icon');
  return Object.hasOwn(APP_ICONS, key) ? key : 'default';
}

/** Returns whether the phone has accepted the icon. */
function install(key: string): boolean {
  try {
    // The exclamation marks check nothing at run time. Without the bridge this line throws, the
    // catch returns false, and the key below isn't stored.
    window.QuorvexNative!.setAppIcon!(key);
    ls.set('app_icon', key);
    return true;
  } catch {
    return false;
  }
}

export function appIconPage(): void {
  const now = chosen();
  const { el } = page({
    title: 'Иконка приложения',
    body: html`
      <div class="page-body">
        <p class="note set-first">Иконка на рабочем столе изменится через несколько секунд. Доступно с Vantiro Premium.</p>
        <div class="set-tiles set-icons" role="radiogroup" aria-label="Иконка приложения">${Object.entries(APP_ICONS).map(
          ([key, [label, picture]]) => html`
            <button type="button" class="set-tile" role="radio" data-value="${key}" aria-checked="${key === now}">
              <img src="${PICTURES[`${FOLDER}/${picture}.svg`]}" width="76" height="76" alt=""><span class="name">${label}</span>
            </button>`,
        )}</div>
      </div>`,
  });
  const group = choices($('.set-icons', el)!, (key) => {
    const allowed = key === 'default' || state.me?.premium;
    const done = allowed && install(key);
    // By now the group already marks the pressed tile. The stored key is unchanged after a refusal
    // or failure, so chosen() gives the earlier one.
    if (!done) group.choose(chosen());
    if (allowed) return toast(done ? 'Иконка изменена' : 'Не удалось сменить иконку');
    void offerPremium('Иконки для Premium', 'Сменить иконку приложения можно с подпиской Vantiro Premium.');
  });
}
