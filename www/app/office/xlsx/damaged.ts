/** What the user reads when a part of the file can't be read. */
export const damaged = (): Error => new Error('Файл повреждён: таблицу не удалось прочитать');
