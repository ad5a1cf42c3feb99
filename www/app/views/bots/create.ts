/*
 * Creates a bot from a form with a name, login, description and picture. While the name is typed a
 * login is derived from it, until the user edits the login by hand; either change restarts the
 * delayed check of whether it is free. Submitting uploads the picture if necessary, posts the bot
 * and opens its page. The picture, its preview and the finished upload live in the closure of
 * createBot, so they survive a failed attempt.
 */
import { LENGTHS } from '#common/limits';
import type { Bot, LoginCheck } from '#common/records/bots';
import { facePick, pickedFace } from '#components/facepick';
import { api } from '#core/api';
import { debounce, latest } from '#core/async';
import { resender } from '#core/net/resend';
import { upload } from '#core/net/upload';
import { busy, onActs } from '#kit/actions';
import { bindForm, field } from '#kit/form';
import { $, fill, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { checkBot } from './answers';
import { botPage } from './bot';
import { pickFace } from './pictures';

const HINT = 'Например: weather_bot, ShopHelperBot';
const ENDING = '_bot';

/** The transliteration of Russian letters. */
const LATIN: Record<string, string> = Object.fromEntries(
  'а-a б-b в-v г-g д-d е-e ё-e ж-zh з-z и-i й-y к-k л-l м-m н-n о-o п-p р-r с-s т-t у-u ф-f х-kh ц-ts ч-ch ш-sh щ-sch ъ- ы-y ь- э-e ю-yu я-ya'
    .split(' ')
    .map((pair) => pair.split('-')),
);

/** Suggests a login for a bot's name: as many words as fit, in Latin letters, with the ending for bots. */
export function loginFrom(name: string): string {
  // Letters are transliterated first, since the next step drops everything that isn't Latin, a
  // digit, an underscore or a space. Leading characters are then cut up to the first Latin letter.
  const words = name
    .replace(/[а-яё]/gi, (letter) => LATIN[letter.toLowerCase()])
    .replace(/[^A-Za-z0-9_ ]/g, '')
    .replace(/^[^A-Za-z]+/, '')
    .trim()
    .split(/ +/);
  const all = words.join('_');
  // A name with nothing usable gives an empty string, and one like "Shop Bot" becomes "Shop_Bot"
  // without a second ending.
  if (!all || (/bot$/i.test(all) && all.length <= LENGTHS.name)) return all;
  // Whole words are dropped from the end while the ending doesn't fit. The last remaining word is
  // never dropped but cut below.
  while (words.length > 1 && words.join('_').length > LENGTHS.name - ENDING.length) words.pop();
  return words.join('_').slice(0, LENGTHS.name - ENDING.length) + ENDING;
}

/** Shows below the field whether the login is free. */
function watchLogin(input: HTMLInputElement, signal: AbortSignal): () => void {
  const hint = input.closest('.field-box')!.querySelector<HTMLElement>('.hint')!;
  const begin = latest();
  const showHint = (text = HINT, state = '') => {
    hint.textContent = text;
    hint.dataset.state = state;
  };
  const wanted = () => input.value.trim().replace(/^@/, '');
  const ask = debounce(350, async () => {
    // Each begin() outdates the checks started before it, so a slow answer for an older login
    // can't overwrite the hint.
    const current = begin();
    try {
      const { ok, error } = await api.get<LoginCheck>(`/api/mybots/check?username=${encodeURIComponent(wanted())}`, { signal });
      if (current()) showHint(ok ? '✓ Логин свободен' : error, ok ? 'ok' : 'error');
    } catch {
      // If the check fails, creating the bot will tell.
    }
  });
  signal.addEventListener('abort', ask.cancel);
  return () => {
    // Outdates a request already under way at once, without waiting for the 350 ms delay to start
    // the next.
    begin();
    showHint();
    // An emptied field also has to cancel the check that is still waiting.
    if (wanted()) ask();
    else ask.cancel();
  };
}

/** The page that creates a bot. */
export function createBot(onDone: () => void): void {
  const face = { name: 'Бот', color: 4 };
  let picture: Blob | null = null;
  let preview = '';
  const resend = resender();

  const { el, close, signal } = sheet({
    title: 'Новый бот',
    full: true,
    body: html`
      <form class="form">
        ${facePick(face)}
        ${field('name', 'Имя бота', { max: LENGTHS.bot })}
        <div class="bot-login">${field('username', 'Логин (заканчивается на bot)', { max: LENGTHS.name, plain: true, hint: HINT })}</div>
        ${field('description', 'Что умеет бот (видно при первом открытии)', { max: LENGTHS.about, lines: true })}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Создать бота</button>`,
    // Frees the last preview; with no picture the address is empty and nothing happens.
    onClose: () => URL.revokeObjectURL(preview),
  });
  const form = $<HTMLFormElement>('form', el)!;
  const [name, login] = ['name', 'username'].map((key) => $<HTMLInputElement>(`[name="${key}"]`, form)!);
  const check = watchLogin(login, signal);
  let ownLogin = false;
  name.addEventListener('input', () => {
    const derived = loginFrom(name.value);
    // A name such as "123" yields no login, and the previous suggestion then stays.
    if (ownLogin || !derived) return;
    login.value = derived;
    // Setting the value from code fires no input event. The check must therefore be started by
    // hand, and ownLogin stays false.
    check();
  });
  login.addEventListener('input', () => {
    // From here on the name no longer changes the login, even if the user has emptied it.
    ownLogin = true;
    check();
  });

  onActs(el, {
    avatar: (button) =>
      void busy(button, async () => {
        const chosen = await pickFace();
        // Backing out of the choice keeps the earlier picture and its preview.
        if (!chosen) return;
        URL.revokeObjectURL(preview);
        picture = chosen;
        preview = URL.createObjectURL(chosen);
        fill($('.face-pick', el)!, pickedFace({ ...face, avatar: preview }));
      }),
  });
  let uploaded: { of: Blob; url: string } | undefined;
  bindForm(form, {
    button: $('.sheet-foot > .btn', el),
    async submit({ name, username, description }) {
      // The upload is remembered together with its blob. A second attempt with the same picture
      // reuses the address, while a newly chosen one is uploaded again.
      if (picture && uploaded?.of !== picture) uploaded = { of: picture, url: (await upload(picture, 'bot.jpg', undefined, signal)).url };
      const body = { name, username, description, avatar: picture ? uploaded!.url : null };
      const bot = await resend(body, (key) => api.post<Bot>('/api/mybots', { ...body, key }, { as: checkBot }));
      close();
      haptic(20);
      toast(`Бот @${bot.username} создан 🎉`);
      onDone();
      botPage(bot.id, onDone, true);
    },
  });
}
