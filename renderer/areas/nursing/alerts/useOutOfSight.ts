import { useEffect, useEffectEvent, useState } from 'react';
import { Toast } from '#ui/feedback/Toast';
import type { DashboardAlert } from '../services/dashboardAlerts';

const STAYS = 0;
const LOOK_MS = 500;

/** Neither scrolled away nor behind a dialog or a patient's bar. */
function isInSight(icon: Element): boolean {
  const { left, top, width, height } = icon.getBoundingClientRect();
  const there = document.elementFromPoint(left + width / 2, top + height / 2);
  return icon.parentElement?.contains(there) === true;
}

/** An alert that comes where nobody sees it stands over the header until it was in sight. The answer is the bar's `ref`. */
export function useOutOfSight(alerts: readonly DashboardAlert[]): (bar: HTMLElement | null) => void {
  const [bar, setBar] = useState<HTMLElement | null>(null);
  const [seen, setSeen] = useState<readonly string[]>([]);
  const [first, ...others] = alerts.filter(({ id }) => !seen.includes(id));
  const text =
    first &&
    [first.text, first.patientName, others.length > 0 && `${others.length} more`].filter(Boolean).join(' · ');
  const see = useEffectEvent(() => setSeen(alerts.map(({ id }) => id)));
  useEffect(() => {
    if (!text) return;
    let toast: HTMLElement | undefined;
    const timer = setInterval(() => {
      const newest = bar?.querySelector('li:last-child > svg');
      if (!newest) return;
      if (isInSight(newest)) return see();
      if (toast) return;
      toast = Toast.error(text, STAYS);
      toast.addEventListener('click', () => bar?.scrollIntoView({ block: 'end' }));
    }, LOOK_MS);
    return () => {
      clearInterval(timer);
      toast?.remove();
    };
  }, [bar, text]);
  return setBar;
}
