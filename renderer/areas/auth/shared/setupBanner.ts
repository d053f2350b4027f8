import { useEffect, useState } from 'react';

function read(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? undefined;
  } catch {
    return undefined;
  }
}

/**
 * The account that a set-up has just created, for the banner of the sign-in form: a text, perhaps empty, or
 * undefined when there was none. What the device holds of it counts for one start.
 */
export function useSetupHint(key: string) {
  const [hint, setHint] = useState(() => read(key));
  useEffect(() => {
    try {
      localStorage.removeItem(key);
    } catch {
      // Then the next start says it once more.
    }
  }, [key]);
  return [hint, setHint] as const;
}

/** `setupBanner('Pharmacy', hint)`; empty when nothing has been set up. */
export function setupBanner(what: string, hint: string | undefined): string {
  if (hint === undefined) return '';
  const account = hint ? `"${hint}"` : `your ${what.toLowerCase()} admin email`;
  return `${what} setup complete! Sign in with ${account} and the password you created.`;
}
