/*
 * Reaches the window and the payment through dynamic imports, so importing this loads neither.
 */
import { opens } from '#kit/opens';

export const openWebApp = opens(async () => (await import('./window')).openWebApp);

export const payInvoiceLink = opens(async () => {
  const { payInvoiceLink } = await import('./invoice');
  return (slug: string) => payInvoiceLink(slug);
});
