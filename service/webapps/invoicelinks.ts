import type { InvoiceLink } from '#common/records/webapp';
import type { Service } from '../base/service';
import { linkedInvoice, payLink } from '../botapi/payments';
import { invoiceOffer } from '../invoices';
import { markOf } from '../wallet/offers';

/** Invoice links of bots, which can be paid in a mini-app or anywhere else. */
export function invoiceLinks(service: Service): void {
  const { routes } = service;

  routes.on('GET /api/invoice-links/:slug', ({ slug }): InvoiceLink => {
    const { invoice, bot } = linkedInvoice(service, slug);
    const { title, description, amount } = invoice;
    return { title, description, amount, mark: markOf(invoiceOffer(invoice)), bot: { name: bot.name, username: bot.username } };
  });

  routes.keyed('POST /api/invoice-links/:slug/pay', ({ me, slug, body }) => payLink(service, slug, me, body.mark));

  // In a browser, the link leads to the bot.
  routes.open('GET /invoice/:slug', ({ slug, response }) => {
    const { username } = linkedInvoice(service, slug).bot;
    response.writeHead(302, { Location: `/web/#@${username}` }).end();
  });
}
