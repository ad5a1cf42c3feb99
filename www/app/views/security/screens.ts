import { notYet } from '#core/notyet';

/** Two-step sign-in and the code of the application. */
export const openSecurity = notYet<[]>('openSecurity');

/** How chats are encrypted. */
export const encryptionPage = notYet<[]>('encryptionPage');
