import type { ThemeParams } from './messages';

/** Where the page runs, in the words that mini-apps know. The desktop wrapper brings the native side of the phone as well. */
export function platform(): 'android' | 'tdesktop' | 'weba' {
  if (window.QuorvexNative) return 'android';
  return navigator.userAgent.includes('Electron') ? 'tdesktop' : 'weba';
}

interface Launch {
  url: string;
  init_data: string;
  theme: ThemeParams;
  startParam?: string;
}

/** The address of a page with all that it learns at its start. None of it reaches the page's server: it stands behind the "#". */
export function launchAddress({ url, init_data, theme, startParam }: Launch): string {
  const params = [
    `tgWebAppData=${encodeURIComponent(init_data)}`,
    'tgWebAppVersion=8.0',
    `tgWebAppPlatform=${platform()}`,
    `tgWebAppThemeParams=${encodeURIComponent(JSON.stringify(theme))}`,
    ...(startParam ? [`tgWebAppStartParam=${encodeURIComponent(startParam)}`] : []),
  ];
  return `${url}${url.includes('#') ? '&' : '#'}${params.join('&')}`;
}
