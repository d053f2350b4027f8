import { useEffect, useRef, useState } from 'react';
import { isOfflineError } from '#core/http/ApiError';
import { timeNow } from '#core/kit/dates';
import { apiErrorMessage } from '#core/kit/errors';
import { dismissRefusedWrites } from '#core/offline/refusedWrites';
import { useLoaded } from '#ui/data/useLoaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { Toast } from '#ui/feedback/Toast';
import {
  collectPostmortemImages,
  DOCTOR_EDITABLE_STATUSES,
  type PostmortemCase,
} from '../../services/postmortem';
import { postmortemService } from '../../services/postmortemService';
import {
  type AutopsyLocalDraft,
  autopsyDraft,
  baseOf,
  reopen,
  type SavesOfCase,
  savesOfCase,
} from './autopsyDraft';
import { isUploading, receivePhotos } from './autopsyUploads';
import type { Bind } from './ExamStep';
import {
  type AutopsyExamination,
  changedParts,
  type Entry,
  entriesSince,
  examinationOf,
  getAtPath,
  joinExamination,
  partIn,
  setAtPath,
} from './examinationForm';
import { saveExamination } from './saveExamination';

const SUBMIT_NEEDS_CONNECTION =
  'Submitting needs a connection. Your work is saved; try again when you are back online.';

interface Work {
  form: AutopsyExamination;
  /** With what is entered it is compared: what differs is not saved yet. */
  base: AutopsyExamination;
  /** What the server itself has told last. */
  confirmed: AutopsyExamination;
  queued?: AutopsyLocalDraft['queued'];
  /** When the server took the last save. */
  updatedAt?: string;
}

/** An answer that was on its way while something was saved knows nothing of it. */
const isOlder = (found: PostmortemCase, { updatedAt }: Work): boolean =>
  Boolean(updatedAt && found.updatedAt) && found.updatedAt < updatedAt!;

interface LoadedCase {
  found: PostmortemCase;
  saves: SavesOfCase;
}

async function loadCase(id: string, signal?: AbortSignal): Promise<LoadedCase> {
  const found = await postmortemService.getById(id, signal);
  return { found, saves: await savesOfCase(id) };
}

const mayEdit = (found: PostmortemCase | undefined, userId: string): boolean =>
  found !== undefined &&
  DOCTOR_EDITABLE_STATUSES.includes(found.status) &&
  userId !== '' &&
  found.assignedDoctorId === userId;

const isChanged = ({ base, form }: Work) => changedParts(base, form).length > 0;

/** One case in the hands of its doctor: what is entered stays here until a server has it. */
export function useAutopsyEditor(caseId: string, userId: string) {
  const loaded = useLoaded({
    choice: [caseId],
    load: signal => loadCase(caseId, signal),
    changes: ['postmortems'],
  });
  const draft = autopsyDraft(userId, caseId);
  const [work, setWork] = useState<Work>();
  const [restoredAt, setRestoredAt] = useState('');
  /** Entered here for a case that was given to somebody else, or closed, before it was saved. */
  const [left, setLeft] = useState<Entry[]>([]);
  const [seen, setSeen] = useState<LoadedCase>();
  const [state, setState] = useState<'idle' | 'saving' | 'submitting'>('idle');
  const [problem, setProblem] = useState('');
  const { data } = loaded;
  const isEditable = mayEdit(data?.found, userId);
  const hasWaiting = data !== undefined && data.saves.state !== 'none';

  if (data && data !== seen) {
    setSeen(data);
    const theirs = examinationOf(data.found);
    if (!work) {
      const stored = draft.read();
      const kept = isEditable ? stored : undefined;
      if (stored && !isEditable) setLeft(entriesSince(baseOf(stored, data.saves), stored.form));
      const { form, base } = reopen(kept, theirs, data.saves);
      const opened = { form, base, confirmed: data.saves.state === 'waiting' ? (kept?.base ?? base) : base };
      setWork({ ...opened, queued: data.saves.state === 'none' ? undefined : kept?.queued });
      if (kept && entriesSince(opened.base, opened.form).length > 0) setRestoredAt(kept.savedAt);
    } else if (!isEditable) {
      const entries = entriesSince(work.base, work.form);
      if (entries.length > 0) setLeft(entries);
      setWork({ form: theirs, base: theirs, confirmed: theirs });
    } else if (!isOlder(data.found, work)) {
      // What was refused has changed nothing on the server: it still has to be saved.
      const from = work.queued && data.saves.state === 'refused' ? work.confirmed : work.base;
      const joined = joinExamination(from, work.form, theirs);
      const isThere = data.saves.state === 'none';
      setWork({
        ...joined,
        updatedAt: work.updatedAt,
        confirmed: isThere ? joined.base : work.confirmed,
        queued: isThere ? undefined : work.queued,
      });
    }
  }

  const hasLeft = left.length > 0;
  const latest = useRef<Work>(undefined);
  const isUnsaved = isEditable && work !== undefined && isChanged(work);
  useEffect(() => {
    latest.current = work;
    if (!work) return;
    const kept = autopsyDraft(userId, caseId);
    const { form, queued, confirmed, base } = work;
    if (isEditable && (isUnsaved || queued))
      kept.write({ base: queued ? confirmed : base, form, queued, savedAt: timeNow().toISOString() });
    // Of a case that is closed or somebody else's, only what is still to be sent stays here.
    else if (isEditable || (!hasWaiting && !hasLeft)) kept.remove();
  }, [work, isEditable, isUnsaved, hasWaiting, hasLeft, userId, caseId]);

  const change = (edit: (form: AutopsyExamination) => AutopsyExamination) =>
    setWork(now => {
      const next = now && { ...now, form: edit(now.form) };
      latest.current = next;
      return next;
    });
  const bind: Bind = part => (path, value) =>
    change(form =>
      part === 'root'
        ? { ...form, [path]: value }
        : { ...form, [part]: setAtPath(partIn(form, part), path, value) },
    );

  const running = useRef<Promise<boolean>>(undefined);
  const wanted = useRef(false);
  /** Answers whether all that was entered is saved, if only on this device. */
  const saveOnce = async (isQuiet: boolean): Promise<boolean> => {
    const now = latest.current;
    if (!now || !isChanged(now)) return true;
    setState('saving');
    setProblem('');
    try {
      const { form, waits, updatedAt } = await saveExamination(caseId, now.base, now.form);
      const saves = await savesOfCase(caseId);
      setWork(typed => {
        if (!typed) return typed;
        // What was typed meanwhile is not saved yet.
        const joined = joinExamination(now.form, typed.form, form);
        const queued = waits && saves.key ? { key: saves.key, form, at: timeNow().toISOString() } : undefined;
        const next = { ...joined, confirmed: queued ? typed.confirmed : joined.base, queued, updatedAt };
        latest.current = next;
        return next;
      });
      setRestoredAt('');
      // The doctor has decided anew about what was refused before.
      if (!waits && saves.refusedKeys.length > 0) await dismissRefusedWrites(saves.refusedKeys);
      if (!isQuiet)
        Toast.success(waits ? 'Saved offline — it will sync when you are back online.' : 'Draft saved.');
      return true;
    } catch (error) {
      const text = apiErrorMessage(error, 'Could not save the draft.');
      setProblem(text);
      Toast.error(text, 6000);
      return false;
    } finally {
      setState('idle');
    }
  };
  /** One save at a time; what is asked for meanwhile is one more after it. */
  const save = (isQuiet = false): Promise<boolean> => {
    if (running.current) {
      wanted.current = true;
      return running.current;
    }
    running.current = saveOnce(isQuiet).finally(() => {
      running.current = undefined;
      if (!wanted.current) return;
      wanted.current = false;
      void save(true);
    });
    return running.current;
  };
  // Whoever has only looked into a case has not begun with it: its first save says so in the history.
  const isBegun =
    data?.found.status !== 'assigned' || (work && entriesSince(work.base, work.form).length > 0);
  const guard = useUnsaved(isUnsaved && isBegun === true, () => save(true));

  const own = useRef({ change, save });
  useEffect(() => {
    own.current = { change, save };
  });
  useEffect(
    () =>
      receivePhotos(caseId, {
        total: () => (latest.current ? collectPostmortemImages(latest.current.form).length : 0),
        add: (place, photo) =>
          own.current.change(form => {
            const images = getAtPath(form, place);
            return setAtPath(form, place, [...(Array.isArray(images) ? images : []), photo]);
          }),
        // The photo is in the form only after the next drawing.
        save: () => setTimeout(() => void own.current.save(true)),
      }),
    [caseId],
  );

  const isSubmitting = useRef(false);
  const submitOnce = async (signature: string): Promise<void> => {
    if (!signature) {
      Toast.error('Please sign before submitting.');
      return;
    }
    if (isUploading(caseId)) {
      Toast.error('A photo is still being sent. Submit once it has arrived.', 6000);
      return;
    }
    while (running.current) await running.current;
    if (!(await save(true))) return;
    setState('submitting');
    setProblem('');
    try {
      // Submitted without them, the case would be closed to what still waits here.
      const { state: left } = await savesOfCase(caseId);
      if (left !== 'none') throw new Error(SUBMIT_NEEDS_CONNECTION);
      const now = await postmortemService.getById(caseId);
      await postmortemService.submit(now, signature);
      draft.remove();
      Toast.success('Autopsy submitted. The admin has been notified.', 5000);
      await loaded.reload();
    } catch (error) {
      const isUnsent = isOfflineError(error) && !error.mayHaveArrived;
      const text = isUnsent
        ? SUBMIT_NEEDS_CONNECTION
        : apiErrorMessage(error, 'Could not submit the autopsy.');
      setProblem(text);
      Toast.error(text, 7000);
    } finally {
      setState('idle');
    }
  };
  /** A double click is faster than the save before it. */
  const submit = async (signature: string): Promise<void> => {
    if (isSubmitting.current) return;
    isSubmitting.current = true;
    await submitOnce(signature).finally(() => {
      isSubmitting.current = false;
    });
  };
  const discard = () => {
    draft.remove();
    setRestoredAt('');
    setLeft([]);
    setWork(now => {
      const next = now && { ...now, form: now.base };
      latest.current = next;
      return next;
    });
  };

  return {
    loaded,
    found: data?.found,
    form: work?.form,
    isEditable,
    isUnsaved,
    /** Saved here, and not sent yet. */
    waits: work?.queued !== undefined || data?.saves.state === 'waiting',
    keptAt: work?.queued?.at,
    state,
    problem,
    restoredAt,
    left,
    bind,
    save,
    submit,
    discard,
    leave: guard.leave,
  };
}
