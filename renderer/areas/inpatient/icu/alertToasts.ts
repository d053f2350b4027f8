import { formatTime } from '#core/kit/dates';
import { READING_TIME } from '#ui/data/tellDone';
import { mayLeave } from '#ui/dialogs/unsaved';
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
  for (const [at, toast] of newestFirst.entries()) {
    toast.style.display = at < SHOWN ? '' : 'none';
    if (toast.isConnected) continue;
    // Pressed away, and then its reader stayed where they were.
    if (at === 0) placeOfAlerts().prepend(toast);
    else newestFirst[at - 1]!.after(toast);
  }
  rest?.remove();
  rest = countRest(newestFirst, SHOWN);
  rest?.classList.add('icu-alerts-rest');
  // There all of them stand above the others.
  rest?.addEventListener('click', () => leadTo(newestFirst[SHOWN]!, newestFirst));
  restBelowDialog?.remove();
  restBelowDialog = countRest(newestFirst, SHOWN_BELOW_DIALOG);
  restBelowDialog?.classList.add('icu-alerts-rest', 'icu-alerts-below-dialog');
}

function forget(toasts: readonly HTMLElement[]): void {
  for (const [subject, toast] of bySubject) {
    if (!toasts.includes(toast)) continue;
    toast.remove();
    bySubject.delete(subject);
  }
  arrange();
}

/** Goes to its patient, where the others can be `read`. Who is asked about unsaved work may stay, and has not seen them. */
function leadTo(toast: HTMLElement, read: readonly HTMLElement[]): void {
  const open = openStay;
  open?.(toast.dataset.stay);
  // The same question, where one is open.
  void mayLeave().then(hasLeft => (hasLeft && open ? forget(read) : arrange()));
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
  if (admissionId) toast.dataset.stay = admissionId;
  toast.addEventListener('click', event => {
    if (isDismissed(event) || !openStay) forget([toast]);
    else leadTo(toast, [toast]);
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

export const forgetAll = (): void => forget([...bySubject.values()]);
