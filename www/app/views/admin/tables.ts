/*
 * Holds the wording and colours that the staff's panel shows for codes from the service, and works
 * out the number of the next version. The tables are plain constants that are looked up by code,
 * so they keep no state. Their types tie them to the codes: a label for an unknown code doesn't
 * compile.
 */
import type { StaffAction } from '#common/records/admin';
import type { GiftTier, OperationKind } from '#common/types';

/** The names of wallet operations. */
export const KIND: Record<OperationKind | 'bonus', string> = {
  transfer: 'Перевод',
  gift: 'Подарок',
  donate: 'Поддержка',
  bot_payment: 'Оплата в боте',
  bonus: 'Промокод',
  admin: 'Администрация',
  refund: 'Возврат',
  premium: 'Premium',
  topup: 'Пополнение',
  withdraw: 'Вывод',
  earn: 'Заработок',
  channel_sub: 'Подписка на канал',
  channel_sub_income: 'Доход от подписки',
  gift_sell: 'Продажа подарка',
  giveaway: 'Розыгрыш',
  giveaway_win: 'Выигрыш в розыгрыше',
  market_buy: 'Покупка в маркете',
  market_sale: 'Продажа в маркете',
  paid_content: 'Платная публикация',
  paid_content_income: 'Доход от публикации',
  project_donation: 'Поддержка Vantiro',
  referral: 'Приглашение друга',
  shop: 'Магазин',
};

/**
 * `Record` asks for a label for each `StaffAction`, so a new action doesn't compile until it is
 * named here.
 */
export const ACTIONS: Record<StaffAction, string> = {
  ban: 'Блокировка',
  unban: 'Разблокировка',
  autoban: 'Автобан за спам',
  automute: 'Автомут за флуд',
  mute: 'Мут в группе',
  balance_add: 'Начисление',
  balance_sub: 'Списание',
  premium_give: 'Выдан Premium',
  premium_remove: 'Снят Premium',
  verify_give: 'Выдана галочка',
  verify_remove: 'Снята галочка',
  verify_approve: 'Верификация одобрена',
  verify_reject: 'Верификация отклонена',
  withdraw_paid: 'Вывод выплачен',
  withdraw_reject: 'Вывод отклонён',
  broadcast: 'Рассылка',
  settings: 'Настройки сервиса',
  security_settings: 'Настройки защиты',
  prices: 'Цены и комиссии',
  report_resolve: 'Жалоба: меры приняты',
  report_reject: 'Жалоба отклонена',
  ip_ban: 'Бан по IP',
  ip_unban: 'Снят бан IP',
  purge: 'Удалены сообщения',
  gift: 'Выдан подарок',
  backup: 'Резервная копия',
  backup_fetched: 'Копия скачана',
  release: 'Выпущена версия',
  release_undo: 'Снята версия',
  bot_stop: 'Бот остановлен',
  bot_restart: 'Бот перезапущен',
  role: 'Роль сотрудника',
};

export type Tone = 'bad' | 'wait' | 'ok';

/** The states of a bug report, in the order of the filter. */
export const BUG_ST = {
  new: { label: 'Новые', tone: 'bad' },
  work: { label: 'В работе', tone: 'wait' },
  fixed: { label: 'Исправлено', tone: 'ok' },
  rejected: { label: 'Не баг', tone: undefined },
} as const satisfies Record<string, { label: string; tone?: Tone }>;

/**
 * `Partial` allows tiers without a label here, while `satisfies` keeps the exact keys: code that
 * looks up a tier must reckon with a missing one.
 */
export const TIERS = {
  common: 'Обычный',
  rare: 'Редкий',
  epic: 'Эпический',
  legendary: 'Легендарный',
} as const satisfies Partial<Record<GiftTier, string>>;

/** The next version: "1.9.9" is followed by "1.9.10". */
export function bump(version: string | null | undefined): string {
  // A missing or empty version counts as "1.0.0", so the result is "1.0.1". A part that doesn't
  // begin with a number becomes 0: "1.8.x" gives 1, 8, 0 and then "1.8.1".
  const parts = (version || '1.0.0').split('.').map((part) => Number.parseInt(part, 10) || 0);
  // Short versions are filled up first, since the third part is the one that is raised: "1.9"
  // becomes 1, 9, 0 and then "1.9.1". Without this, `parts[2]++` would give NaN.
  while (parts.length < 3) parts.push(0);
  parts[2]++;
  return parts.join('.');
}
