import { notYet } from '#core/notyet';

export const openWebApp =
  notYet<
    [options: { botId: number; url?: string | null; chatId?: number | null; source?: string; buttonText?: string; startParam?: string }]
  >('openWebApp');

export const payInvoiceLink = notYet<[slug: string]>('payInvoiceLink');
