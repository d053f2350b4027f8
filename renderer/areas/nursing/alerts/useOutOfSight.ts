import { useEffect, useState } from 'react';
import { Toast } from '#ui/feedback/Toast';
import type { DashboardAlert } from '../services/dashboardAlerts';

const STAYS = 0;

/**
 * Whoever has scrolled down doesn't see what comes above: it stands over the header until the bar was in sight. The answer is
 * the bar's `ref`.
 */
export function useOutOfSight(alerts: readonly DashboardAlert[]): (bar: HTMLElement | null) => void {
  const [bar, setBar] = useState<HTMLElement | null>(null);
  const [isInSight, setInSight] = useState<boolean>();
  const [seen, setSeen] = useState<readonly string[]>([]);
  useEffect(() => {
    if (!bar) return;
    const tell = (entries: IntersectionObserverEntry[]) => setInSight(entries.at(-1)?.isIntersecting);
    const sight = new IntersectionObserver(tell, { threshold: 0.5 });
    sight.observe(bar);
    return () => {
      sight.disconnect();
      setInSight(undefined);
    };
  }, [bar]);

  const unseen = alerts.filter(({ id }) => !seen.includes(id));
  if (isInSight && unseen.length > 0) setSeen(alerts.map(({ id }) => id));
  const [first, ...others] = isInSight === false ? unseen : [];
  const said =
    first &&
    [first.text, first.patientName, others.length > 0 && `${others.length} more`].filter(Boolean).join(' · ');
  useEffect(() => {
    if (!said) return;
    const toast = Toast.error(said, STAYS);
    toast.addEventListener('click', () => bar?.scrollIntoView({ block: 'end' }));
    return () => toast.remove();
  }, [said, bar]);
  return setBar;
}
