/**
 * Judges a password for the user, first by rules and then by strength. The rules run in a fixed
 * order, and the first one broken supplies the message. The meter asks them first and counts
 * length and variety only if none is broken.
 */
const COMMON = new Set(
  (
    '123456 12345678 123456789 1234567890 password passw0rd qwerty qwerty123 qwertyuiop 1q2w3e4r 1qaz2wsx 111111 11111111 000000 ' +
    '123123 654321 987654321 abc123 abcd1234 iloveyou admin admin123 letmein welcome 12341234 11223344 qwe123 qweasdzxc ' +
    'йцукен пароль привет quorvex kworvex vantiro vantiro123 parol privet'
  ).split(' '),
);

/**
 * The letter ё lies outside the range а-я, so it is named separately. Whatever the first three
 * miss, even a space or a letter of another alphabet, counts as a symbol.
 */
const CLASSES = [/[a-zа-яё]/, /[A-ZА-ЯЁ]/, /[0-9]/, /[^a-zа-яёA-ZА-ЯЁ0-9]/];
const classes = (password: string): number => CLASSES.filter((kind) => kind.test(password)).length;

/** What is wrong with a password, in words for the user, or null. */
export function pwProblem(password: string | null, username: string | null = ''): string | null {
  const text = password ?? '';
  const lower = text.toLowerCase();
  const login = (username ?? '').toLowerCase().replace(/^@/, '');
  if (text.length < 8) return 'Не короче 8 символов';
  // The second look ignores digits at the end: "Welcome2027" is refused as "welcome".
  if (COMMON.has(lower) || COMMON.has(lower.replace(/[0-9]+$/, ''))) return 'Слишком популярный пароль';
  if (/^([\s\S])\1*$/.test(text)) return 'Одинаковые символы — слишком просто';
  if (/^[0-9]+$/.test(text) && text.length < 12) return 'Только цифры — добавьте буквы';
  if (login.length >= 3 && lower.includes(login)) return 'Пароль не должен содержать логин';
  if (classes(text) < 2 && text.length < 12) return 'Добавьте цифры, заглавные буквы или символы';
  return null;
}

const LABELS = ['', 'Слабый', 'Нормальный', 'Хороший', 'Надёжный'];

/** The strength meter: a score from 0 to 4 and its label. */
export function pwStrength(password: string, username: string): { score: number; label: string } {
  // Without this, an empty field would break the length rule and get a score of 1 with a message.
  if (!password) return { score: 0, label: '' };
  const problem = pwProblem(password, username);
  if (problem) return { score: 1, label: problem };
  // Twelve digits get 1 + 1 for length and nothing for variety, so 2. Seventeen characters of four
  // classes get 4.
  const score = 1 + Number(password.length >= 10) + Number(password.length >= 14) + Number(classes(password) >= 3);
  return { score, label: LABELS[score] };
}
