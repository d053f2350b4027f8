/*
 * Holds the state of the patient edit form and saves it in a fixed order. The form and the state
 * it is compared with start as one object, while edits of conditions and allergies are kept apart
 * from the loaded lists. Saving checks the form, settles it with what the server holds by now,
 * asks about a possible double, stores the photo, and writes the record with the photo's key and
 * the allergies. Only then do the conditions follow, in requests of their own. What is already
 * saved is taken into the state, so that a second try sends the rest.
 */
import { useRef, useState } from 'react';
import { allergyNames, allergyState } from '#core/clinical/allergyState';
import { storageService } from '#core/files/storageService';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { settleMeanwhile } from '#ui/dialogs/meanwhile';
import { Toast } from '#ui/feedback/Toast';
import { allergiesToSave } from '../../services/allergyList';
import { activeRecords } from '../../services/healthLists';
import { patientService } from '../../services/patientService';
import { type ListedDiagnosis, listedFromRecords } from '../../shared/diagnosis/listedDiagnosis';
import type { ProfilePatientView } from '../profileView';
import { EDIT_PARTS } from './editFields';
import {
  checkEdit,
  type EditProblem,
  editFormOf,
  type PatientEditForm,
  recordChanges,
  withField,
  withSavedIds,
} from './editRules';
import { isStillSamePerson } from './samePerson';
import { type SavedPhoto, saveConditions, savePhoto, saveRecord } from './saveEditPatient';

interface EditPatientOptions {
  patientId: string;
  view: ProfilePatientView;
  canSetCondition: boolean;
  /** Gets the record's fields as they were saved. */
  onSaved: (saved: Partial<PatientEditForm>) => void;
}

/** The edited record: what was there, what was changed, and saving the difference. */
export function useEditPatient({ patientId, view, canSetCondition, onSaved }: EditPatientOptions) {
  // Read from the view on the first render only; a view that changes later does not touch what is
  // being typed.
  const [before, setBefore] = useState(() => editFormOf(view));
  const [form, setForm] = useState(before);
  const [photo, setPhoto] = useState<File | null>(null);
  const [problem, setProblem] = useState<EditProblem>();
  // Undefined as long as nobody touched them.
  const [editedConditions, setConditions] = useState<ListedDiagnosis[]>();
  const [editedAllergies, setAllergies] = useState<string[]>();
  // The last attempt at storing a photo, with its file. It outlives a save that fails at a later
  // step, and counts no more once another file is picked.
  const stored = useRef<{ file: File; saved: SavedPhoto }>(undefined);

  const conditions = useLoaded({
    choice: [patientId],
    load: async signal =>
      listedFromRecords(activeRecords(await patientService.getConditions(patientId, signal))),
  });
  const allergies = useLoaded({
    choice: [patientId],
    load: async signal =>
      allergyNames(
        allergyState({
          entries: await patientService.getAllergies(patientId, signal),
          listed: view.allergies,
        }),
      ),
  });

  // What a first try has saved must not be saved again.
  const newConditions = editedConditions && withSavedIds(editedConditions, conditions.data ?? []);

  const storePhoto = async (): Promise<SavedPhoto> => {
    if (!photo) return {};
    // A second try must not upload it again.
    if (stored.current?.file !== photo || !stored.current.saved.key)
      stored.current = { file: photo, saved: await savePhoto(patientId, photo) };
    return stored.current.saved;
  };

  const readForm = async () => editFormOf(await patientService.getById(patientId));
  /** Only what is changed is sent: a colleague's change would be undone where both have changed the same. */
  const settledChanges = async () => {
    const changes = recordChanges(before, form, { canSetCondition });
    // With no field changed, for instance when only a photo was picked, the record is not read
    // again.
    if (Object.keys(changes).length === 0) return { edited: form, changes };
    const meanwhile = { read: readForm, parts: EDIT_PARTS, onlyClashes: true };
    const settled = await settleMeanwhile(before, form, meanwhile);
    // Form and starting point move together, so that a retry after a later failure compares with
    // the settled state and not with the one first loaded.
    setForm(settled.chosen);
    setBefore(settled.before);
    return {
      edited: settled.chosen,
      changes: recordChanges(settled.before, settled.chosen, { canSetCondition }),
    };
  };

  const save = useAction(
    async () => {
      // Judged against the start: a first name that was missing already is not demanded now.
      const found = checkEdit(form, before);
      setProblem(found);
      if (found) throw new Error(found.message);
      const { edited, changes } = await settledChanges();
      if (!(await isStillSamePerson(patientId, before, edited)))
        throw new Error('Nothing has been saved yet.');
      // Goes before the record, because the record has to name the key of the stored picture.
      const { key, notice } = await storePhoto();
      const list =
        editedAllergies &&
        allergies.data &&
        (await allergiesToSave(patientId, { before: allergies.data, after: editedAllergies }));
      const body = { ...changes, ...(list && { allergies: list }), ...(key && { profilePhoto: key }) };
      await saveRecord(patientId, body, list && { allergies: allergies.data ?? [] });
      // Unless somebody typed meanwhile, this is the very object the form holds, so its fields no
      // longer count as changed, even if a condition fails below.
      setBefore(edited);
      setPhoto(null);
      if (list) {
        setAllergies(undefined);
        await allergies.reload();
      }
      const failed =
        newConditions && conditions.data
          ? await saveConditions(patientId, { before: conditions.data, after: newConditions })
          : [];
      if (failed.length > 0) {
        // With "Asthma" and "Gout" added and only "Gout" refused, the reload brings the identifier
        // of "Asthma", and withSavedIds puts it into the edited list before the next try.
        await conditions.reload();
        throw new Error(`Saved, except for: ${failed.join('; ')}. Please try again.`);
      }
      if (notice) Toast.warning(notice);
      return edited;
    },
    {
      done: 'The patient record was saved',
      failed: 'Failed to update patient. Please try again.',
      onDone: onSaved,
    },
  );

  // Compared by identity: withField makes a new object each time, so a letter typed and deleted
  // again still counts as a change, although recordChanges then finds nothing to send.
  const isChanged =
    form !== before || photo !== null || editedConditions !== undefined || editedAllergies !== undefined;
  return {
    form,
    setField: (name: string, value: string | boolean) => setForm(now => withField(before, now, name, value)),
    photo,
    setPhoto,
    waitingPhoto: storageService.getPendingPatientPhoto(patientId),
    problem,
    conditions: {
      loaded: conditions,
      value: newConditions ?? conditions.data ?? [],
      set: setConditions,
    },
    allergies: {
      loaded: allergies,
      value: editedAllergies ?? allergies.data ?? [],
      set: setAllergies,
    },
    save,
    isChanged,
  };
}
