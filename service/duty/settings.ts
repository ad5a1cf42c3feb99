import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import type { Person } from '../base/guests';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logForStaff } from './log';

/** What administrators change while the service runs: prices, fees and limits. */

interface SettingRow {
  name: Name;
  /** As JSON. */
  value: string;
}

declare module '../base/database' {
  interface Tables {
    settings: SettingRow;
  }
}

interface Setting<T> {
  /** For whoever reads the log of the staff. */
  what: string;
  /** As long as nobody has changed it. */
  normal: T;
  /** What a request brings, or a refusal. An emptied field arrives as 0. */
  read(value: unknown): T;
}

const number = (what: string, normal: number, least: number, most: number, step: 1 | 0.01 = 1): Setting<number> => ({
  what,
  normal,
  read(value) {
    const found = typeof value === 'number' ? Math.round(value / step) / Math.round(1 / step) : Number.NaN;
    if (step === 1 && found !== value) refuse(400, `${what}: нужно целое число`);
    if (!(found >= least && found <= most)) refuse(400, `${what}: от ${least.toLocaleString('ru-RU')} до ${most.toLocaleString('ru-RU')}`);
    return found;
  },
});
const rubles = (what: string, normal: number, least: number, most = 1_000_000) => number(what, normal, least, most, 0.01);
const fee = (what: string, normal: number) => number(what, normal, 0, 50, 0.01);
const flag = (what: string, normal: boolean): Setting<boolean> => ({
  what,
  normal,
  read: (value) => check.flag(value === 1 || (value === 0 ? false : value), what),
});

/** What a term of the subscription costs now. */
export interface PlanTerms {
  /** Rubles. */
  price: number;
  /** An earlier price, to be seen struck out. */
  old_price: number | null;
  /** A few words on it: "Хит". */
  badge: string;
  /** Whether it is sold. */
  enabled: boolean;
}

const PLAN_PRICE = rubles('Цена Premium', 0, 1);
const readTerms = (value: unknown): PlanTerms => {
  const { price, old_price, badge, enabled } = check.fields(value, 'Premium');
  return {
    price: PLAN_PRICE.read(price),
    old_price: old_price ? PLAN_PRICE.read(old_price) : null,
    badge: check.text(badge, 'Плашка', LENGTHS.badge),
    enabled: check.flag(enabled, 'Продажа'),
  };
};
const terms = (price: number): PlanTerms => ({ price, old_price: null, badge: '', enabled: true });
const PLANS = { m1: terms(199), m3: terms(499), m12: terms(1590) };

const SETTINGS = {
  /** By the keys of the terms. */
  plans: {
    what: 'Цены Premium',
    normal: PLANS,
    read(value) {
      const given = check.fields(value, 'Premium');
      return { m1: readTerms(given.m1), m3: readTerms(given.m3), m12: readTerms(given.m12) };
    },
  } satisfies Setting<typeof PLANS>,

  vote_price: rubles('Цена голоса', 4, 0.01, 10_000),
  /** 0 for ever. */
  vote_days: number('Срок голоса', 30, 0, 3650),
  vote_most: number('Голосов за покупку', 1000, 1, 100_000),

  // The percents that the service keeps of what people sell each other.
  pack_fee: fee('Комиссия с наборов', 5),
  chat_fee: fee('Комиссия с продажи чатов', 5),
  content_fee: fee('Комиссия с платного контента', 10),

  /** Whether messages in the common chat are paid for. */
  earn_enabled: flag('Плата за сообщения', true),
  earn_rate: rubles('Рублей за сообщение', 0.5, 0, 1000),
  earn_daily_cap: number('Сообщений в день', 20, 0, 10_000),
  /** Seconds. */
  earn_cooldown: number('Пауза между сообщениями', 30, 0, 86_400),
  earn_min_len: number('Длина сообщения', 10, 0, 4000),

  withdraw_min: rubles('Минимальная сумма вывода', 250, 0),
  /** Only those with the badge get rubles paid out. */
  withdraw_verified: flag('Вывод только с галочкой', false),

  ref_reward: rubles('Рублей за друга', 50, 0, 100_000),
  /** Messages after which an invited friend counts as one who stays. */
  ref_min_msgs: number('Сообщений от друга', 20, 1, 10_000),

  /** The percents of its price that a gift brings when it is given back. */
  gift_sell_pct: number('Выкуп подарка', 80, 1, 100),

  /** Calls of many go through the media server, where there is one. */
  media_server: flag('Медиасервер', true),

  /** A riddle for whoever signs up. */
  captcha_enabled: flag('Капча при регистрации', false),
  /** New accounts of one address within a day. */
  reg_per_ip: number('Аккаунтов с адреса за сутки', 5, 1, 10_000),
  /** So many messages within ten seconds are a flood, so many times the same words are spam. */
  spam_burst: number('Сообщений за 10 секунд', 20, 1, 1000),
  spam_repeat: number('Повторов сообщения', 12, 1, 1000),
  /** Offences after which an account is closed. */
  spam_ban_strikes: number('Нарушений до блокировки', 3, 1, 100),

  /** Whether the scripts of bots run here, how many at once, and what each of them may take. */
  host_enabled: flag('Хостинг ботов', true),
  host_max: number('Процессов на сервере', 50, 1, 10_000),
  host_mem_mb: number('Память на бота, МБ', 64, 32, 2048),
  host_quota_mb: number('Место на проект, МБ', 50, 1, 10_000),
  host_fetch_min: number('Запросов в интернет / мин', 60, 0, 100_000),
  host_cpu_pct: number('Процессор на бота, %', 35, 1, 100),
} satisfies Record<string, Setting<unknown>>;

type Name = keyof typeof SETTINGS;
type Settings = { [N in Name]: ReturnType<(typeof SETTINGS)[N]['read']> };

/** How something is set now: `setting(service, 'vote_price')`. */
export function setting<N extends Name>({ db }: Pick<Service, 'db'>, name: N): Settings[N] {
  const row = db.get('settings', name);
  return (row ? JSON.parse(row.value) : SETTINGS[name].normal) as Settings[N];
}

/** As it was before anybody changed it. */
export const normally = <N extends Name>(name: N): Settings[N] => SETTINGS[name].normal as Settings[N];

const shown = (value: unknown): string => (typeof value === 'boolean' ? (value ? 'да' : 'нет') : Number(value).toLocaleString('ru-RU'));

/** Takes new values as a request brings them: all of them, or none when one is refused. The log tells what was changed. */
export function changeSettings(
  { db }: Pick<Service, 'db'>,
  by: Person,
  action: 'settings' | 'security_settings' | 'prices',
  wanted: { [N in Name]?: unknown },
): void {
  const details: string[] = [];
  for (const [name, given] of Object.entries(wanted) as [Name, unknown][]) {
    const [before, value] = [JSON.stringify(setting({ db }, name)), SETTINGS[name].read(given)];
    if (JSON.stringify(value) === before) continue;
    db.put('settings', { name, value: JSON.stringify(value) });
    details.push(typeof value === 'object' ? SETTINGS[name].what : `${SETTINGS[name].what}: ${shown(value)}`);
  }
  if (details.length) logForStaff(db, action, { by, details });
}
