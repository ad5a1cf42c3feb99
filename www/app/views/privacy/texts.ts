/*
 * Holds the Russian texts for the page of each privacy rule, keyed by the rule. The page takes its
 * title from here, puts the question above the audiences and shows the hint, if there is one, as a
 * note below them.
 */
import type { PrivacyRule } from '#common/types';

/**
 * The question also names the group of audiences for screen readers, so it has to make sense
 * together with answers such as "Никто".
 */
interface RuleTexts {
  title: string;
  question: string;
  /** What changes for people whom the rule excludes. */
  hint?: string;
}

/**
 * The type demands an entry for each `PrivacyRule`, so a new rule doesn't compile until it has its
 * texts here.
 */
export const TEXTS: Record<PrivacyRule, RuleTexts> = {
  avatar: { title: 'Фото профиля', question: 'Кто видит фото профиля' },
  posts: { title: 'Посты, фото и видео', question: 'Кто видит посты' },
  music: { title: 'Музыка', question: 'Кто видит музыку' },
  gifts: { title: 'Подарки', question: 'Кто видит подарки' },
  birthday: { title: 'День рождения', question: 'Кто видит день рождения' },
  friends: { title: 'Список друзей', question: 'Кто видит список друзей' },
  last_seen: {
    title: 'Время захода',
    question: 'Кто видит, когда я был в сети',
    hint: 'Если скрыть время захода, вместо него будет «был(а) недавно».',
  },
  messages: {
    title: 'Сообщения',
    question: 'Кто может мне писать',
    hint: 'Остальные увидят, что сообщение не доставлено.',
  },
  calls: { title: 'Звонки', question: 'Кто может мне звонить' },
  groups: {
    title: 'Группы и каналы',
    question: 'Кто может добавлять меня в группы и каналы',
    hint: 'Остальные смогут только отправить вам ссылку-приглашение — вступите, если захотите.',
  },
  forwards: {
    title: 'Пересылка сообщений',
    question: 'Кто может пересылать мои сообщения со ссылкой на меня',
    hint: 'Если запретить, в пересланных сообщениях будет только ваше имя — без ссылки на профиль.',
  },
  discover: {
    title: 'Поиск по контактам',
    question: 'Кто может найти меня по номеру телефона и почте',
    hint: 'Люди, у которых ваш номер или почта записаны в телефонной книге, увидят, что вы есть в Vantiro. Номер и почта при этом никому не показываются.',
  },
};
