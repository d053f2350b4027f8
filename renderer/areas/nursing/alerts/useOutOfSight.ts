import { useEffect, useEffectEvent, useState } from 'react';
import { Toast } from '#ui/feedback/Toast';
import type { DashboardAlert } from '../services/dashboardAlerts';

const STAYS = 0;
const LOOK_MS = 500;
/** More would cover the head of a dialog. */
const NAMED = 3;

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
  const unseen = alerts.filter(({ id }) => !seen.includes(id));
  const more = unseen.length - NAMED;
  // The newest come last, and none of them hides behind a number.
  const text = [
    ...unseen
      .slice(-NAMED)
      .map(alert => [alert.text, alert.patientName].filter(part => part !== '').join(' · ')),
    ...(more > 0 ? [`${more} more`] : []),
  ].join('\n');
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
      toast.addEventListener('click', ({ target }) => {
        // Whoever only closes it stays where they were writing.
        const isClosed = target instanceof Element && target.closest('.toast-close') !== null;
        if (!isClosed) bar?.scrollIntoView({ block: 'end' });
        see();
      });
    }, LOOK_MS);
    return () => {
      clearInterval(timer);
      toast?.remove();
    };
  }, [bar, text]);
  return setBar;
}
