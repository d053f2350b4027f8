import { useCallback, useEffect, useRef, useState } from 'react';
import { isOfflineError } from '#core/http/ApiError';
import { isRecord } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { followServers } from '#core/offline/availability';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { customFormsErrorText, type FormBuilderApi } from '../services/customFormsService';
import { written } from '../services/draftChanges';
import type { BuiltForm } from '../services/formBuilding';
import type { FormDraft } from '../services/formPlaces';

/** What the settings panel shows; nothing selected is the form itself. */
export type EditorSelection =
  | { kind: 'section' | 'field' | 'block'; key: string }
  | { kind: 'blockField'; key: string; block: string }
  | null;

/** Everything of a form that its editor changes. */
export interface FormWork {
  name: string;
  description: string;
  category: string;
  draft: FormDraft;
}

export interface Editing extends FormWork {
  selection: EditorSelection;
  /** Another number with each choice in the outline, so that half-typed settings never stay for the next one. */
  visit: number;
}

const workOf = ({ name, description, category, draft }: FormWork): FormWork => ({
  name,
  description,
  category: category || 'general',
  draft,
});

/** How the draft stands on its server. */
export type SavingState =
  | { is: 'saved'; at: string }
  | { is: 'waiting' }
  | { is: 'failed'; why: string }
  /** Somebody else has saved the draft meanwhile: nothing is sent until the person has chosen. */
  | { is: 'refused'; theirs: BuiltForm };

const PAUSE_MS = 2_000;
const isChangedMeanwhile = (error: unknown) =>
  isRecord(error) && (error.code === 'DRAFT_CHANGED' || error.status === 409);

/** Drafts are never changed in place, so nothing has to be compared question by question at each key. */
const isSame = (a: FormWork, b: FormWork) =>
  a.name === b.name && a.description === b.description && a.category === b.category && a.draft === b.draft;

/** What is selected, and how it is changed. */
export function useEditing(first: FormWork) {
  const [state, setState] = useState<Editing>({ ...workOf(first), selection: null, visit: 0 });
  const latest = useRef(state);
  const change = useCallback((next: (now: Editing) => Partial<Editing>) => {
    latest.current = { ...latest.current, ...next(latest.current) };
    setState(latest.current);
  }, []);
  return { state, latest, change };
}

/** A draft while it is edited: it saves itself soon after the last change, and before it is left. */
export function useFormEditing(api: FormBuilderApi, first: BuiltForm) {
  const { state, latest, change } = useEditing(first);
  const [form, setForm] = useState(first);
  const [saving, setSaving] = useState<SavingState>({ is: 'saved', at: first.draftSavedAt });
  const known = useRef({ revision: first.draftRevision, work: workOf(first) });
  const running = useRef<Promise<boolean>>(undefined);
  const refused = useRef(false);
  /** What was sent and never answered: it may stand on the server all the same. */
  const unanswered = useRef<readonly FormWork[]>([]);

  const accept = useCallback((saved: BuiltForm, work: FormWork) => {
    known.current = { revision: saved.draftRevision || known.current.revision + 1, work };
    refused.current = false;
    unanswered.current = [];
    setForm(before => (saved.formCode ? saved : { ...before, draftRevision: known.current.revision }));
  }, []);

  const saveOnce = useCallback(async (): Promise<boolean> => {
    const work = workOf(latest.current);
    const { revision } = known.current;
    try {
      accept(await api.saveDraft(first._id, { ...work, draftRevision: revision }), work);
      setSaving({ is: 'saved', at: timeNow().toISOString() });
      return true;
    } catch (error) {
      if (isChangedMeanwhile(error)) {
        const theirs = await api.get(first._id).catch(() => undefined);
        // An answer that was lost on its way: what stands there is ours, and what was typed since follows.
        const own =
          theirs && [work, ...unanswered.current].find(each => written(workOf(theirs)) === written(each));
        if (theirs && own) {
          accept(theirs, own);
          setSaving({ is: 'saved', at: theirs.draftSavedAt });
          return true;
        }
        if (theirs && theirs.draftRevision !== revision) {
          refused.current = true;
          setSaving({ is: 'refused', theirs });
          return false;
        }
      }
      unanswered.current = [...unanswered.current, work].slice(-5);
      const why = isOfflineError(error)
        ? 'no connection. It is sent once the connection is back.'
        : customFormsErrorText(error);
      setSaving({ is: 'failed', why });
      return false;
    }
  }, [accept, api, first._id, latest]);

  /** Saves until nothing is left unsaved; false where that can't be. */
  const save = useCallback(async (): Promise<boolean> => {
    while (running.current) await running.current;
    if (isSame(latest.current, known.current.work)) return true;
    if (refused.current) return false;
    running.current = saveOnce();
    const isSaved = await running.current;
    running.current = undefined;
    return isSaved && (isSame(latest.current, known.current.work) || save());
  }, [latest, saveOnce]);

  useUnsaved(!isSame(state, known.current.work), save);
  const { name, description, category, draft } = state;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change begins the pause anew
  useEffect(() => {
    if (isSame(latest.current, known.current.work)) return;
    if (!refused.current) setSaving({ is: 'waiting' });
    const timer = setTimeout(() => void save(), PAUSE_MS);
    return () => clearTimeout(timer);
  }, [name, description, category, draft, save]);

  const hasFailed = saving.is === 'failed';
  useEffect(() => {
    if (!hasFailed) return;
    return followServers(isBack => {
      if (isBack) void save();
    });
  }, [hasFailed, save]);

  /** Their draft takes the place of what was typed here. */
  const takeTheirs = useCallback(
    (theirs: BuiltForm) => {
      accept(theirs, workOf(theirs));
      change(({ visit }) => ({ ...workOf(theirs), visit: visit + 1 }));
      setSaving({ is: 'saved', at: theirs.draftSavedAt });
    },
    [accept, change],
  );
  /** What was typed here replaces theirs. */
  const keepMine = useCallback(
    (theirs: BuiltForm) => {
      accept(theirs, workOf(theirs));
      void save();
    },
    [accept, save],
  );
  /** Nothing typed here: the newer draft of a colleague is simply shown. */
  const follow = useCallback(
    (newer: BuiltForm) => {
      // An answer that was on its way during a save tells of the draft before it.
      const ahead = newer.draftRevision - known.current.revision;
      if (ahead < 0 || running.current || refused.current) return;
      if (ahead === 0) setForm(newer);
      else if (isSame(latest.current, known.current.work)) takeTheirs(newer);
    },
    [latest, takeTheirs],
  );

  return {
    state,
    change,
    form,
    saving,
    save,
    takeTheirs,
    keepMine,
    follow,
  };
}
