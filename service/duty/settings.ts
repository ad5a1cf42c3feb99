import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import type { Person } from '../base/guests';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logForStaff } from './log';

/** Settings that administrators change while the service runs. */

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
  /** The name in the staff's log. */
  what: string;
  /** The default. */
  normal: T;
  /** Checks the value of a request. An emptied field arrives as 0. */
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

/** The current offer of a subscription term. */
export interface PlanTerms {
  /** Rubles. */
  price: number;
  /** An earlier price, shown struck through. */
  old_price: number | null;
  /** A short label: "Хит". */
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
  /** 0 is forever. */
  vote_days: number('Срок голоса', 30, 0, 3650),
  vote_most: number('Голосов за покупку', 1000, 1, 100_000),

  // The service's share of sales between people, in percent.
  pack_fee: fee('Комиссия с наборов', 5),
  chat_fee: fee('Комиссия с продажи чатов', 5),
  content_fee: fee('Комиссия с платного контента', 10),

  /** Whether messages in the common chat earn money. */
  earn_enabled: flag('Плата за сообщения', true),
  earn_rate: rubles('Рублей за сообщение', 0.5, 0, 1000),
  earn_daily_cap: number('Сообщений в день', 20, 0, 10_000),
  /** Seconds. */
  earn_cooldown: number('Пауза между сообщениями', 30, 0, 86_400),
  earn_min_len: number('Длина сообщения', 10, 0, 4000),

  withdraw_min: rubles('Минимальная сумма вывода', 250, 0),
  /** Only verified people can withdraw rubles. */
  withdraw_verified: flag('Вывод только с галочкой', false),

  ref_reward: rubles('Рублей за друга', 50, 0, 100_000),
  /** So many messages from an invited friend bring the reward. */
  ref_min_msgs: number('Сообщений от друга', 20, 1, 10_000),

  /** How many percent of the price somebody gets for returning a gift. */
  gift_sell_pct: number('Выкуп подарка', 80, 1, 100),

  /** Group calls use the media server, if there is one. */
  media_server: flag('Медиасервер', true),

  /** New accounts have to solve a puzzle. */
  captcha_enabled: flag('Капча при регистрации', false),
  /** New accounts from one IP address in a day. */
  reg_per_ip: number('Аккаунтов с адреса за сутки', 5, 1, 10_000),
  /** More messages within ten seconds are a flood. Repeating a text more often is spam. */
  spam_burst: number('Сообщений за 10 секунд', 20, 1, 1000),
  spam_repeat: number('Повторов сообщения', 12, 1, 1000),
  /** An account is banned after so many offences. */
  spam_ban_strikes: number('Нарушений до блокировки', 3, 1, 100),

  /** Whether scripts of bots run here, how many at once, and the limits for each. */
  host_enabled: flag('Хостинг ботов', true),
  host_max: number('Процессов на сервере', 50, 1, 10_000),
  host_mem_mb: number('Память на бота, МБ', 64, 32, 2048),
  host_quota_mb: number('Место на проект, МБ', 50, 1, 10_000),
  host_fetch_min: number('Запросов в интернет / мин', 60, 0, 100_000),
  host_cpu_pct: number('Процессор на бота, %', 35, 1, 100),
} satisfies Record<string, Setting<unknown>>;

type Name = keyof typeof SETTINGS;
type Settings = { [N in Name]: ReturnType<(typeof SETTINGS)[N]['read']> };

/** The current value of a setting: `setting(service, 'vote_price')`. */
export function setting<N extends Name>({ db }: Pick<Service, 'db'>, name: N): Settings[N] {
  const row = db.get('settings', name);
  return (row ? JSON.parse(row.value) : SETTINGS[name].normal) as Settings[N];
}

/** The default of a setting. */
export const normally = <N extends Name>(name: N): Settings[N] => SETTINGS[name].normal as Settings[N];

const shown = (value: unknown): string => (typeof value === 'boolean' ? (value ? 'да' : 'нет') : Number(value).toLocaleString('ru-RU'));

/** Saves the settings of a request: all of them, or none if one is refused. The log lists the changes. */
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
