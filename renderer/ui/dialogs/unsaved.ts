import { useCallback, useEffect, useId } from 'react';
import { askPerson } from './usePrompt';

/** The forms on the page that hold something typed and not saved. */
const unsavedForms = new Set<string>();
/** How those of them that save by themselves do so before they are left. */
const savers = new Map<string, () => Promise<boolean>>();
/** Those of them that were sent without an answer. */
const unansweredForms = new Set<string>();
let question: Promise<boolean> | undefined;

export const countUnsaved = (): number => unsavedForms.size;
export const hasUnsaved = (): boolean => countUnsaved() > 0;

/** Saves what saves itself; only the rest is asked about. */
async function saveOrDiscard(forms: readonly string[]): Promise<boolean> {
  const kept = await Promise.all(forms.map(async form => (await savers.get(form)?.()) === true));
  return kept.every(Boolean) || discard();
}

const discard = () =>
  askPerson(
    unansweredForms.size > 0
      ? {
          title: 'Close without an answer?',
          message: 'This may have arrived anyway. Check whether it did before you enter it again.',
          confirmLabel: 'Close',
          cancelLabel: 'Go back',
          danger: true,
        }
      : {
          title: 'Discard your changes?',
          message: 'What you entered here has not been saved.',
          confirmLabel: 'Discard',
          cancelLabel: 'Keep editing',
          danger: true,
        },
  );

/** Whether another view may take this one's place; asks the person where something typed would be lost. */
export function mayLeave(): Promise<boolean> {
  if (!hasUnsaved()) return Promise.resolve(true);
  question ??= saveOrDiscard([...unsavedForms]).finally(() => {
    question = undefined;
  });
  return question;
}

/** The window itself is closed or loaded anew: only the platform can ask then. */
const holdWindow = (event: BeforeUnloadEvent) => event.preventDefault();

/** The same before another page takes this one's place. Who has agreed is not asked again by the platform. */
export async function mayLeavePage(): Promise<boolean> {
  const may = await mayLeave();
  if (may) window.removeEventListener('beforeunload', holdWindow);
  return may;
}

function note(form: string, unsaved: boolean): void {
  if (unsaved) unsavedForms.add(form);
  else unsavedForms.delete(form);
  if (hasUnsaved()) window.addEventListener('beforeunload', holdWindow);
  else window.removeEventListener('beforeunload', holdWindow);
}

export interface Unsaved {
  /** Closes the form or leads away from it, after asking where something would be lost. */
  leave: (go: () => void) => void;
  /** Call it before leading away after a save: what was typed is kept by then. */
  saved: () => void;
}

/**
 * Guards what somebody types: while `unsaved` is true, a change of view, of the settings tab or closing the
 * window asks first. Dialogs, `useDraft` and settings do it by themselves; forms inside a page call this. What saves
 * itself gives `save`, which is tried before anybody is asked and answers whether all of it is kept.
 */
export function useUnsaved(unsaved: boolean, save?: () => Promise<boolean>): Unsaved {
  const form = useId();
  useEffect(() => {
    if (!save) return;
    savers.set(form, save);
    return () => void savers.delete(form);
  }, [form, save]);
  // On each drawing: a form that stays open after its save and is changed again counts again.
  useEffect(() => note(form, unsaved));
  useEffect(() => () => note(form, false), [form]);

  const saved = useCallback(() => note(form, false), [form]);
  const leave = useCallback(
    async (go: () => void) => {
      if (unsavedForms.has(form) && !(await saveOrDiscard([form]))) return;
      note(form, false);
      go();
    },
    [form],
  );
  return { leave, saved };
}

/** While nobody knows whether a form has arrived, closing it does not call it unsaved. */
export function useUnanswered(isOpen: boolean): void {
  const form = useId();
  useEffect(() => {
    if (!isOpen) return;
    unansweredForms.add(form);
    return () => void unansweredForms.delete(form);
  }, [form, isOpen]);
}
