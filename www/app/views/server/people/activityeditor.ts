/*
 * Loads the user's current activity, shows it in a sheet with a form, and saves, removes or
 * replaces it through one address of the service. The form starts from a status that the user set,
 * while a detected game appears just in the row at the top. Kind, name and duration are read when
 * the form is submitted, so the chips and fields need no shared state between them. The switch for
 * detection works apart from the form: it takes effect at once, without saving.
 */
import { LENGTHS } from '#common/limits';
import type { ActivityStatus } from '#common/types';
import { api } from '#core/api';
import { busy, onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { bindForm, field, selectField } from '#kit/form';
import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { flip, switchRow } from '#kit/rows';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { ACTIVITIES, activityText } from './activity';
import { detectsGames, setDetectsGames } from './gamestatus';

const POPULAR = [
  ...['Counter-Strike 2', 'Dota 2', 'Minecraft', 'VALORANT', 'Fortnite', 'PUBG', 'GTA V', 'Roblox'],
  ...['Genshin Impact', 'Apex Legends', 'Rust', 'Brawl Stars', 'Standoff 2', 'World of Tanks', 'League of Legends', 'Among Us'],
];

/**
 * The values are strings because they belong to a select field; the submit handler turns them into
 * numbers, so '24' is sent as 24 and '0' as 0, the choice that lasts until the user removes it.
 */
const HOURS: [string, string][] = [
  ['0', 'Пока не уберу'],
  ['1', '1 час'],
  ['4', '4 часа'],
  ['24', 'Сутки'],
];

const PATH = '/api/me/activity';
type Answer = { activity: ActivityStatus | null };

/** Lets the user set the activity that other members of their servers see. No screen opens this yet. */
export async function openActivity(): Promise<void> {
  // Taken before the request, so that a slow answer doesn't open the sheet over something the user
  // has gone to meanwhile.
  const wanted = stillWanted();
  // A failed request counts as no activity: the form still opens, empty, and a new status can be
  // set.
  const { activity } = await api.get<Answer>(PATH).catch((): Answer => ({ activity: null }));
  if (!wanted()) return;
  // A detected game doesn't prefill the form, or saving would turn it into a status of the user's
  // own. With auto set, the name stays empty and the kind falls back to 'play'.
  const own = activity?.auto ? null : activity;
  const start = own?.kind ?? 'play';
  const kinds = Object.entries(ACTIVITIES).map(
    ([kind, { emoji, verb }]) =>
      html`<button type="button" class="chip" role="radio" aria-checked="${kind === start}" data-value="${kind}">${emoji} ${verb || 'Свой текст'}</button>`,
  );
  const { el, close } = sheet({
    title: 'Статус активности',
    body: html`
      <form class="form">
        ${
          activity &&
          html`
          <div class="item">${icon('gamepad', 22)}
            <span class="grow"><b>${activityText(activity)}</b><small>${activity.auto ? 'Определено автоматически' : 'Ваш статус'}</small></span>
            <button type="button" class="btn small" data-act="remove">Убрать</button>
          </div>`
        }
        <div class="chips" role="radiogroup" aria-label="Что вы делаете">${kinds}</div>
        ${field('name', 'Во что играете / что делаете', { value: own?.name, max: LENGTHS.activity })}
        <div class="chips">${POPULAR.map((name) => html`<button type="button" class="chip" data-act="game" data-id="${name}">${name}</button>`)}</div>
        ${selectField('hours', 'Сколько показывать', HOURS)}
        ${
          window.QuorvexNative?.isDesktop
            ? switchRow('detect', 'Определять игру автоматически', detectsGames(), {
                sub: 'Программа видит запущенную игру и сама ставит «Играет в …»',
              })
            : html`<p class="note">В программе для Windows игра определяется автоматически.</p>`
        }
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Сохранить</button>`,
  });
  const form = $<HTMLFormElement>('form', el)!;
  // The callback is empty because the chosen kind is read from kind.value on saving.
  const kind = choices($('[role="radiogroup"]', el)!, () => {});
  onActs(el, {
    remove: (button) =>
      void busy(button, async () => {
        await api.del(PATH);
        toast('Статус убран');
        close();
      }),
    game({ dataset }) {
      $<HTMLInputElement>('[name="name"]', form)!.value = dataset.id ?? '';
      // The popular names are games, so the kind follows: after «Слушает», a tap on Dota 2 gives
      // 'play' with that name.
      kind.choose('play');
    },
    detect: (element) => setDetectsGames(flip(element)),
  });
  bindForm(form, {
    button: $('.sheet-foot > .btn', el),
    async submit({ name, hours }) {
      // The kind comes from the chips, which aren't form fields. A rejected request skips the
      // toast and close(), so the sheet stays open with what was typed.
      const { activity } = await api.post<Answer>(PATH, { kind: kind.value, name, hours: Number(hours) });
      toast(activity ? `Статус: ${activityText(activity)}` : 'Статус убран');
      close();
    },
  });
}
