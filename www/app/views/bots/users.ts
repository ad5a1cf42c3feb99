/*
 * Russian phrases about a number of users, in which the noun, and the verb where there is one,
 * agree with the number.
 */
import { pluralForm } from '#common/format';
import { fmt } from '#common/money';

export const usersWord = (users: number): string => pluralForm(users, 'пользователь', 'пользователя', 'пользователей');

export const usersText = (users: number): string => `${fmt(users)} ${usersWord(users)}`;

export const reachedText = (users: number): string => `Сообщение ${pluralForm(users, 'получит', 'получат', 'получат')} ${usersText(users)}`;
