import { notYet } from '#core/notyet';
import type { MessageMedia } from '#core/types';

export const payInvoice = notYet<[id: number, media: MessageMedia]>('payInvoice');
