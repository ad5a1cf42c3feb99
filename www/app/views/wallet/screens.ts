import { notYet } from '#core/notyet';
import type { Chat, ChatSaleMedia, InvoiceMedia, User } from '#core/types';

export const openWallet = notYet<[]>('openWallet');

export const sendTransfer = notYet<[user: User, onDone?: () => void]>('sendTransfer');

export const donate = notYet<[chat: Chat]>('donate');

export const payInvoice = notYet<[id: number, media: InvoiceMedia]>('payInvoice');

export const buyChatSale = notYet<[id: number, media: ChatSaleMedia]>('buyChatSale');
