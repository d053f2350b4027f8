export const START_KEY = 'laboratory_start_setup';
const RETURN_KEY = 'admin_return_to_org_select';
const TOKEN_KEY = 'velto_lis_auth_token';

const read = (key: string): string | null => {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
};

/** Whether the page was opened to set up a laboratory, with nobody's session in the way. */
export const isSetupStart = (): boolean => read(START_KEY) === 'true' && !read(TOKEN_KEY);

/** Has the sign-in page open where somebody who leaves this set-up came from. */
export function rememberOrganization(type: string): void {
  try {
    localStorage.setItem(RETURN_KEY, type);
  } catch {
    // It then opens on its form.
  }
}
