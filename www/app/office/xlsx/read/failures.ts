// Errors for the user.
export const damaged = (): Error => new Error('Файл повреждён: таблицу не удалось прочитать');
export const tooLarge = (): Error => new Error('Файл слишком большой');
