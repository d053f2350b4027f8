import { useEffect, useState } from 'react';

const LONG_MS = 3_000;

/** Said once somebody has waited for long: they would else press again, or restart the application. */
export function useSlowServer(isWaiting: boolean): string {
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    if (!isWaiting) return undefined;
    const timer = setTimeout(() => setIsLong(true), LONG_MS);
    return () => {
      clearTimeout(timer);
      setIsLong(false);
    };
  }, [isWaiting]);
  return isLong ? 'The server is slow to answer, please wait' : '';
}
