/**
 * The messages between a mini-app's page and its window, as JSON with `eventType` and `eventData`. The window and the
 * script that pages include (`www/web-app.ts`) share these types.
 */

/** Data from the other side, which may be hostile: any field may be missing or have a wrong type. */
export type Given = Record<string, unknown>;

export const words = (value: unknown): string => (value === undefined || value === null ? '' : String(value));

/** Each colour is `#rrggbb`. */
export interface ThemeParams {
  bg_color: string;
  text_color: string;
  hint_color: string;
  link_color: string;
  button_color: string;
  button_text_color: string;
  secondary_bg_color: string;
  header_bg_color: string;
  bottom_bar_bg_color: string;
  accent_text_color: string;
  section_bg_color: string;
  section_header_text_color: string;
  subtitle_text_color: string;
  destructive_text_color: string;
}

/** A button below the page. */
export interface ButtonState {
  is_visible: boolean;
  is_active: boolean;
  text: string;
  color: string;
  text_color: string;
  is_progress_visible: boolean;
  has_shine_effect: boolean;
  position: string;
}

export interface PopupButton {
  id: string;
  /** "ok", "close" and "cancel" have texts of their own. */
  type: string;
  text: string;
}

type Nothing = Record<string, never>;

/** The messages from the page. */
export interface FromPage {
  iframe_ready: { reload_supported: boolean };
  web_app_request_theme: Nothing;
  web_app_request_viewport: Nothing;
  web_app_ready: Nothing;
  web_app_expand: Nothing;
  web_app_close: Nothing;
  /** Escape was pressed, and the page hasn't handled it. */
  web_app_escape: Nothing;
  web_app_request_fullscreen: Nothing;
  web_app_exit_fullscreen: Nothing;
  web_app_setup_main_button: ButtonState;
  web_app_setup_secondary_button: ButtonState;
  web_app_setup_back_button: { is_visible: boolean };
  web_app_setup_settings_button: { is_visible: boolean };
  web_app_setup_closing_behavior: { need_confirmation: boolean };
  web_app_set_header_color: { color: string } | { color_key: string };
  web_app_set_background_color: { color: string };
  web_app_set_bottom_bar_color: { color: string };
  web_app_trigger_haptic_feedback: { type: string; impact_style?: string; notification_type?: string };
  web_app_open_link: { url: string; try_instant_view: boolean };
  web_app_open_tg_link: { path_full: string };
  web_app_open_invoice: { slug: string };
  web_app_data_send: { data: string };
  web_app_open_popup: { title: string; message: string; buttons: PopupButton[] };
  web_app_read_text_from_clipboard: { req_id: string };
  web_app_request_write_access: Nothing;
  web_app_request_phone: Nothing;
  web_app_switch_inline_query: { query: string; chat_types: string[] };
  /** The window has no scanner and ignores these two. */
  web_app_open_scan_qr_popup: { text: string };
  web_app_close_scan_qr_popup: Nothing;
}

/** The messages to the page. */
export interface ToPage {
  theme_changed: { theme_params: ThemeParams };
  viewport_changed: { height: number; is_state_stable: boolean; is_expanded: boolean };
  fullscreen_changed: { is_fullscreen: boolean };
  main_button_pressed: Nothing;
  secondary_button_pressed: Nothing;
  back_button_pressed: Nothing;
  settings_button_pressed: Nothing;
  invoice_closed: { slug: string; status: string };
  /** Null when the popup was closed without a button. */
  popup_closed: { button_id: string | null };
  clipboard_text_received: { req_id: unknown; data: string | null };
  write_access_requested: { status: string };
  phone_requested: { status: string };
  /** Only other messengers send these two. */
  qr_text_received: { data: string };
  scan_qr_popup_closed: Nothing;
}
