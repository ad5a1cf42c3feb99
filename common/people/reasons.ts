/** The reasons to choose from when reporting something. */
export const REASONS = {
  spam: 'Спам',
  fraud: 'Мошенничество',
  abuse: 'Оскорбления и травля',
  violence: 'Насилие',
  porn: 'Порнография',
  drugs: 'Наркотики',
  fake: 'Фейковый аккаунт',
  copyright: 'Нарушение авторских прав',
  other: 'Другое',
} as const;

export type Reason = keyof typeof REASONS;
