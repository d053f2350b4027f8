export const APP_SCHEME = 'app';
export const APP_HOST = 'dashboard';

/** Serves the same files. The support chat runs an outside script, which must not share the pages' origin. */
export const SUPPORT_HOST = 'support';

/** The pages that the main window can show. "support-chat-frame" is a page too, but only inside a frame. */
export const DASHBOARD_PAGES = [
  'admin-auth',
  'admin',
  'doctor-auth',
  'doctor',
  'nurse-auth',
  'nurse',
  'pharmacy',
  'laboratory',
  'radiology-auth',
  'radiology',
  'department',
  'catering',
  'maintenance',
  'research',
  'surveillance',
] as const;

/** The pages on which the window may reopen after a crash. */
export const VALID_START_PAGES: readonly string[] = [
  ...DASHBOARD_PAGES.filter(page => page !== 'surveillance'),
  'pharmacy-auth',
];

/** The names that pages may switch to. Two of them have no document: the scheme answers 404 for those. */
export const VALID_ROLES: readonly string[] = [...DASHBOARD_PAGES, 'pharmacy-auth', 'surveillance-auth'];

/** The load of a page without a document succeeds all the same: with the scheme's "Not Found". */
export const hasDocument = (page: string) => DASHBOARD_PAGES.some(each => each === page);

export function pageUrl(page: string): string {
  return `${APP_SCHEME}://${APP_HOST}/${page}/index.html`;
}

/** The page that an address of the application shows. */
export function pageOf(address: string): string | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (url?.protocol !== `${APP_SCHEME}:` || url.host !== APP_HOST) return undefined;
  return url.pathname.split('/')[1];
}

export function startPage(lastDashboard: unknown): string {
  return typeof lastDashboard === 'string' && VALID_START_PAGES.includes(lastDashboard)
    ? lastDashboard
    : 'admin-auth';
}
