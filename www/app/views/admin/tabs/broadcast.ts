/*
 * Draws the tab where staff write to all users and set the terms for earnings, withdrawals and the
 * mail with codes. `more` stacks parts that work independently and share the tab's signal. A
 * broadcast goes from the form through the picture's upload and a confirmation to the service,
 * after which the list of the last broadcasts loads again. The rules and the mail form each load
 * the same settings into a block of their own. The rules keep the last answer, because saving
 * sends it along with the new values.
 */
import { LENGTHS } from '#common/limits';
import { fmt, rublesOf } from '#common/money';
import type { EarningSettings } from '#common/records/admin';
import { pay } from '#components/pay';
import { api } from '#core/api';
import { busy, onActs } from '#kit/actions';
import { modal } from '#kit/dialog';
import { shrinkPicture } from '#kit/files';
import { field } from '#kit/form';
import { $, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { flip, switchRow } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { block } from '../block';
import { broadcastQuote, lastBroadcasts } from '../broadcasts';
import { mailForm } from '../mail';
import type { StaffTab, Tab } from '../tab';
import { uploadField } from '../uploadfield';

/**
 * The names of the settings whose value is a number. Other fields map to `never` and drop out of
 * the union, so `NUMBERS` must have a label for each numeric setting and can't have one for a
 * switch.
 */
type NumberName = { [K in keyof EarningSettings]: EarningSettings[K] extends number ? K : never }[keyof EarningSettings] & string;

const NUMBERS: Record<NumberName, string> = {
  earn_rate: '₽ за сообщение',
  earn_daily_cap: 'Лимит сообщ. в день',
  earn_cooldown: 'Пауза между, сек',
  earn_min_len: 'Мин. длина текста',
  withdraw_min: 'Минимальная сумма вывода, ₽',
  ref_reward: '₽ за друга',
  ref_min_msgs: 'Сообщений от друга',
};

const settingsOf = ({ signal }: Tab) => api.get<EarningSettings>('/api/admin/settings', { signal });

function settingsForm(settings: EarningSettings): Html {
  // The setting's name is also the name of its input, by which `numberOf` finds it again. A
  // setting that the service didn't send gives an empty input, not "undefined".
  const numbers = (...names: NumberName[]) =>
    names.map((name) =>
      field(name, NUMBERS[name], { value: settings[name] === undefined ? '' : fmt(settings[name]), inputmode: 'decimal' }),
    );
  return html`
    <h2 class="section">Заработок в общем чате</h2>
    <div class="card adm-form">
      ${switchRow('flip', 'Платить за сообщения', settings.earn_enabled, { id: 'earn_enabled' })}
      ${numbers('earn_rate', 'earn_daily_cap', 'earn_cooldown', 'earn_min_len')}
      <p class="note" data-part="most"></p>
    </div>
    <h2 class="section">Вывод средств</h2>
    <div class="card adm-form">
      ${numbers('withdraw_min')}
      ${switchRow('flip', 'Только для подтверждённых', settings.withdraw_verified, { id: 'withdraw_verified', sub: 'Выводить могут только верифицированные аккаунты' })}
    </div>
    <h2 class="section">Реферальная программа</h2>
    <div class="card adm-form">
      ${numbers('ref_reward', 'ref_min_msgs')}
      <p class="note">Награда начисляется, когда приглашённый подтвердил почту и написал указанное число сообщений.</p>
      <button type="button" class="btn primary" data-act="save">Сохранить настройки</button>
    </div>`;
}

/** The rules for earnings and withdrawals. */
function rules(tab: Tab): HTMLElement {
  // The last answer that was drawn. Saving sends it back as `seen`, so it must change together
  // with the form.
  let settings: EarningSettings;
  // Reads what is on screen, not `settings`. An empty input counts as 0, so clearing a field and
  // saving sends 0.
  const numberOf = (name: string) => {
    const { value } = $<HTMLInputElement>(`[name="${name}"]`, body)!;
    return value.trim() ? rublesOf(value) : 0;
  };
  const isOn = (name: string) => $(`[data-id="${name}"]`, body)!.ariaChecked === 'true';
  const reckon = () => {
    // With 0.5 per message and a cap of 200 messages, the note says 100. If the product isn't a
    // number, the note shows 0.
    const most = numberOf('earn_rate') * numberOf('earn_daily_cap') || 0;
    $('[data-part="most"]', body)!.textContent = `Один активный пользователь может заработать максимум ${fmt(most)} ₽ (₽) в день.`;
  };
  /** Another staff member may have changed the settings. */
  const draw = (answer: EarningSettings): void => {
    // `reckon` comes last, since it reads the new inputs and writes into the note that
    // `settingsForm` leaves empty.
    settings = answer;
    redraw(body, settingsForm(settings));
    reckon();
  };
  // The functions above use `body`, which exists only after this line. They may therefore run only
  // once `block` has returned, as happens when the settings arrive.
  const { el, body } = block(tab, { load: () => settingsOf(tab), draw });
  // Listens on the body, which outlives its content, so the note follows the typing after a redraw
  // too.
  body.addEventListener('input', reckon);
  onActs(body, {
    flip: (row) => void flip(row),
    save: (button) =>
      void busy(button, async () => {
        // All numbers are sent, including unchanged ones: the keys of `NUMBERS` are the names of
        // the inputs.
        const numbers = Object.fromEntries(Object.keys(NUMBERS).map((name) => [name, numberOf(name)]));
        const flags = Object.fromEntries(['earn_enabled', 'withdraw_verified'].map((name) => [name, isOn(name) ? 1 : 0]));
        // `seen` holds the values that the form was filled with, so the service receives the
        // starting point beside the new values. The mail settings are left out, as this form
        // doesn't edit them.
        const { mail, ...seen } = settings;
        // The answer is drawn like a first load. This also makes it the `seen` of the next save.
        draw(await api.post<EarningSettings>('/api/admin/settings', { ...numbers, ...flags, seen }));
        haptic(20);
        toast('Настройки сохранены');
      }),
  });
  return el;
}

/** The mail server that sends codes. */
function mail(tab: Tab): HTMLElement {
  const { el, body, reload } = block<EarningSettings>(tab, {
    title: 'Почта для кодов (SMTP)',
    load: () => settingsOf(tab),
    draw(settings): void {
      // Gives the form `reload`, with which it can have this block load the settings again. The
      // block of the rules isn't touched by that.
      body.replaceChildren(mailForm(settings.mail, reload));
    },
  });
  return el;
}

/** The form for a message to all users. */
function announcement(signal: AbortSignal, sent: () => void): HTMLElement {
  // The switch for the community chat starts off, so a broadcast reaches that chat only when
  // somebody turns it on.
  const el = h(html`
    <div class="card adm-form">
      <div class="wide">${field('text', 'Текст рассылки для всех пользователей…', { lines: true, max: LENGTHS.broadcast })}</div>
      ${switchRow('flip', 'Также в общий чат', false, { id: 'community' })}
      <button type="button" class="btn primary" data-act="send">${icon('megaphone', 20)}Отправить всем</button>
      <p class="note">Сообщение придёт в официальный канал «Vantiro» (подписаны все пользователи), а у тех, кто онлайн, появится уведомление.</p>
    </div>`);
  const picture = uploadField({
    title: 'Добавить картинку',
    hint: 'Необязательно',
    accept: 'image/*',
    prepare: (file) => shrinkPicture(file, 1600),
    picture: true,
    done: () => 'Нажмите, чтобы заменить',
    signal,
  });
  // Puts the picture between the text and the switch. `uploadField` makes an element of its own,
  // so it can't be part of the template above.
  $('.item', el)!.before(picture.el);
  const text = $<HTMLTextAreaElement>('textarea', el)!;
  onActs(el, {
    flip: (row) => void flip(row),
    send: (button) =>
      void busy(button, async () => {
        // Waits for the upload of the picture.
        const image = (await picture.result())?.url ?? null;
        // A picture without text is enough, and so is text without a picture. Text of nothing but
        // spaces counts as empty.
        const words = text.value.trim();
        if (!words && !image) return toast('Введите текст');
        // Read before the dialog, so that what the dialog announces is also what is sent.
        const community = $('[data-id="community"]', el)!.ariaChecked === 'true';
        const agreed = await modal<boolean>({
          title: 'Отправить рассылку?',
          text: `Сообщение получат все пользователи${community ? ', оно появится и в общем чате' : ''}.`,
          html: broadcastQuote(words, image),
          buttons: [
            { label: 'Отмена', value: null },
            { label: 'Отправить', cls: 'primary', value: true },
          ],
        });
        // Stops after a refusal, and also when the tab was left while the dialog was open.
        if (!agreed || signal.aborted) return;
        // Sends `words` as they were confirmed, even if the text box has changed since.
        const { recipients } = await pay<{ recipients: number }>('/api/admin/broadcast', { text: words, image, community });
        toast(`Отправлено · ${fmt(recipients)} получателей`);
        // A text changed during the request belongs to the next broadcast.
        if (text.value.trim() === words) text.value = '';
        picture.clear();
        sent();
      }),
  });
  return el;
}

/** Broadcasts, the rules for earnings, and the mail server. */
function more(box: HTMLElement, tab: Tab): void {
  // Created first although it stands below the form, because the form needs its `reload` for the
  // time after sending.
  const last = lastBroadcasts(tab.signal);
  box.replaceChildren(h(html`<h2 class="section">Рассылка</h2>`), announcement(tab.signal, last.reload), last.el, rules(tab), mail(tab));
}

export default {
  key: 'more',
  title: 'Рассылка и настройки',
  icon: 'megaphone',
  sub: 'Рассылка, заработок, вывод средств и почта',
  place: ['Контент', 1],
  duty: 'service',
  draw: more,
} satisfies StaffTab;
