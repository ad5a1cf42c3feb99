import { notYet } from '#core/notyet';
import type { InvoiceMedia } from '#core/types';

export const payInvoice = notYet<[id: number, media: InvoiceMedia]>('payInvoice');
