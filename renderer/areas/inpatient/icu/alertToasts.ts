import { formatTime } from '#core/kit/dates';
import { READING_TIME } from '#ui/data/tellDone';
import { Toast } from '#ui/feedback/Toast';
import './alert-toasts.css';

/** What is said of one patient, and where a press on it leads. */
export interface SaidAlert {
  admissionId: string;
  /** "ICU-04 · Jacob Pok" */
  who: string;
  text: string;
  at: string;
}

/** Nobody may miss it because they looked elsewhere for a moment: it stays until it is clicked. */
const STAYS = 0;
/** More would cover what somebody works at, and the newest would leave the window. */
const SHOWN = 3;

/** A dialog leaves only a strip below it free. */
const SHOWN_BELOW_DIALOG = 1;

const bySubject = new Map<string, HTMLElement>();
let rest: HTMLElement | undefined;
let restBelowDialog: HTMLElement | undefined;
let openStay: ((admissionId?: string) => void) | undefined;

/** Where the alerts lead, for as long as a page stands that can go there. */
export function offerStay(open: typeof openStay): () => void {
  openStay = open;
  return () => {
    if (openStay === open) openStay = undefined;
  };
}

function placeOfAlerts(): Element {
  const present = document.querySelector('.icu-alerts');
  if (present) return present;
  const place = document.createElement('div');
  place.className = 'icu-alerts';
  const refuse = (event: MouseEvent) => {
    // After the first press of a double click the next alert stands there, which nobody has read.
    if (event.detail > 1 || restBelowDialog?.contains(event.target as Node)) event.stopPropagation();
  };
  place.addEventListener('click', refuse, { capture: true });
  document.body.append(place);
  return place;
}

/** Says how many there are beyond those that are shown. */
function countRest(newestFirst: readonly HTMLElement[], shown: number): HTMLElement | undefined {
  const hidden = newestFirst.length - shown;
  if (hidden <= 0) return undefined;
  const count = Toast.error(`${hidden} more critical ${hidden === 1 ? 'alert' : 'alerts'}`, STAYS);
  newestFirst[shown - 1]!.after(count);
  return count;
}

function arrange(): void {
  const newestFirst = [...bySubject.values()].reverse();
  for (const [at, toast] of newestFirst.entries()) toast.style.display = at < SHOWN ? '' : 'none';
  rest?.remove();
  rest = countRest(newestFirst, SHOWN);
  rest?.addEventListener('click', event => {
    forgetAll();
    if (!isDismissed(event)) openStay?.();
  });
  restBelowDialog?.remove();
  restBelowDialog = countRest(newestFirst, SHOWN_BELOW_DIALOG);
  restBelowDialog?.classList.add('icu-alerts-below-dialog');
}

const isDismissed = ({ target }: Event) =>
  target instanceof Element && target.closest('.toast-close') !== null;

/** One for each patient, the newest on top: what was said of them before is out of date. */
export function sayAlert({ admissionId, who, text, at }: SaidAlert): void {
  const subject = admissionId || who;
  bySubject.get(subject)?.remove();
  bySubject.delete(subject);
  const time = formatTime(at);
  const toast = Toast.error(`Critical alert — ${who}: ${text}${time && `, ${time}`}`, STAYS);
  toast.addEventListener('click', event => {
    bySubject.delete(subject);
    arrange();
    if (!isDismissed(event)) openStay?.(admissionId);
  });
  placeOfAlerts().prepend(toast);
  bySubject.set(subject, toast);
  arrange();
}

export const isAnySaid = (): boolean => bySubject.size > 0;

/** The value was a slip of the keys: nobody has to run any more. */
export function takeBack(admissionId: string, who: string): void {
  const toast = bySubject.get(admissionId);
  if (!toast) return;
  toast.remove();
  bySubject.delete(admissionId);
  arrange();
  Toast.info(`${who}: the critical value was corrected.`, READING_TIME);
}

export function forgetAll(): void {
  for (const toast of bySubject.values()) toast.remove();
  bySubject.clear();
  arrange();
}
