import { useEffect, useState } from 'react';
import { listen } from '#core/events/windowEvents';
import { NO_RESEARCH, researchContext } from '../services/researchContext';

/** Whether research is active here; `loading` until the first answer. Another facility is asked anew. */
export function useResearchContext() {
  const [context, setContext] = useState({ ...NO_RESEARCH, loading: true });
  useEffect(() => {
    let isCurrent = true;
    const look = async () => {
      const found = await researchContext();
      if (isCurrent) setContext({ ...found, loading: false });
    };
    void look();
    const stop = listen('velto:features-changed', () => void look());
    return () => {
      isCurrent = false;
      stop();
    };
  }, []);
  return context;
}
