/**
 * Shows the shared tap counter and sends a tap when the button is pressed. Both loading and
 * tapping go through `ask`, which differs only in the HTTP method.
 */
const app = window.Vantiro?.WebApp;
const count = document.getElementById('count');
const hello = document.getElementById('hello');

// Данные запуска говорят боту, кто открыл страницу.
const ask = async (method) => {
  // Opened outside the chat there is no launch data, so the header is sent empty.
  const answer = await fetch('api/taps', { method, headers: { 'X-Init-Data': app?.initData ?? '' } });
  const { taps, name, error } = await answer.json();
  // Compared with undefined so that a count of 0 is still shown. An error answer has no `taps` and
  // leaves the number as it was.
  if (taps !== undefined) count.textContent = taps;
  if (name || error) hello.textContent = error ?? `${name}, вы молодец!`;
};

document.getElementById('tap').addEventListener('click', () => ask('POST'));
addEventListener('load', () => ask('GET'));
app?.ready();
