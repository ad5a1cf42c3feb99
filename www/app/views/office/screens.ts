import { notYet } from '#core/notyet';

export const openOffice =
  notYet<[source: { name: string; url: string; onSend?: (data: Blob, name: string) => Promise<void> }]>('openOffice');
