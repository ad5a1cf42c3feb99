/*
 * Takes two purchases that need a yes first, a bot's invoice and an offered chat, along one path:
 * balance check, question, payment. Each exported function builds its own question and hands it to
 * `purchase`, which resolves to `undefined` after a refusal, a no or a failed payment. The
 * celebration, the toast and the new balance therefore come only after the server has answered.
 */
import { quoted } from '#common/format';
import { coins } from '#common/money';
import type { Chat, ChatSaleMedia, InvoiceMedia } from '#common/types';
import { celebrate } from '#components/celebrate';
import { buy, canPay, showRefusal } from '#components/pay';
import { balance, refreshBalance } from '#core/account/wallet';
import { upsertChat } from '#core/chats/chats';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';

const asking = new Set<string>();

/** Asks for confirmation, then pays. A second tap during that does nothing. */
async function purchase<T>(
  path: string,
  price: number,
  card: { mark?: string },
  ask: () => Promise<boolean | null>,
): Promise<T | undefined> {
  // The path contains the id, so one open question doesn't hold up a different invoice or offer.
  if (asking.has(path)) return undefined;
  asking.add(path);
  try {
    if (!(await canPay(price)) || !(await ask())) return undefined;
  } finally {
    // Runs after a no or a thrown check as well; otherwise the same thing could not be asked about
    // again until a reload.
    asking.delete(path);
  }
  return buy<T>(path, card).catch((error) => {
    showRefusal(error);
    return undefined;
  });
}

/** Pays a bot's invoice. */
export async function payInvoice(id: number, invoice: InvoiceMedia): Promise<void> {
  const { title = '', amount = 0 } = invoice;
  const sum = coins(amount);
  const ask = () => confirmDlg(`Оплатить ${sum}?`, `Ваш баланс: ${coins(balance)}`, 'Оплатить', false, true, title);
  // Any object counts as paid, even an empty one; only `undefined` stops here.
  if (!(await purchase<object>(`/api/invoices/${id}/pay`, amount, invoice, ask))) return;
  celebrate(`✓ ${sum}`);
  toast('Оплачено');
  void refreshBalance();
}

/** Buys a chat that somebody has offered to the user. */
export async function buyChatSale(id: number, offer: ChatSaleMedia): Promise<void> {
  const { title = '', price = 0 } = offer;
  const ask = () =>
    confirmDlg(
      `Купить ${quoted(title)} за ${coins(price)}?`,
      'Вы станете владельцем. Прежний владелец и администраторы станут участниками.',
      'Купить',
    );
  const sold = await purchase<{ chat?: Chat }>(`/api/chat-sales/${id}/accept`, price, offer, ask);
  if (!sold) return;
  celebrate(`👑 ${title}`);
  toast('Теперь вы владелец!');
  void refreshBalance();
  if (sold.chat) upsertChat(sold.chat);
}
