import type { ThemeParams } from './messages';

/** The platform in the terms of the mini-app interface. The desktop application also has `QuorvexNative`. */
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

/** The address of the mini-app with its start parameters. They stand behind the "#", so the page's server doesn't get them. */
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
