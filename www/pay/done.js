// The payment provider redirects here. The balance changes without this page.
const ok = !/[?&]ok=0/.test(location.search);
const find = (selector) => document.querySelector(selector);

if (!ok) {
  find('main').className = 'failed';
  find('.mark').textContent = '✕';
  find('h1').textContent = 'Оплата не прошла';
  find('p').textContent = 'Деньги не списаны. Попробуйте ещё раз или выберите другой способ оплаты.';
}

// Inside the application, this page is in a frame.
if (parent !== window) {
  parent.postMessage({ vantiroPay: true, ok }, '*');
  find('a').hidden = true;
}
