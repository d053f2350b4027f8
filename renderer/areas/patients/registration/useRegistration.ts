/*
 * Holds the state of the first registration step and runs its two ways to finish. `submit` follows
 * the tab: `register` checks the form and hands it to `save`, while `add` brings a known patient
 * into this facility. `save` can stop halfway with a list of duplicates or a question about the
 * birth; the answer runs it again with a confirmation, and confirmations add up in a ref until the
 * form changes. Both ways end in `settle`, which discards the kept typing, and in `onAdded`.
 */
import { useRef, useState } from 'react';
import { usePermissions } from '#core/access/accessHooks';
import { getFacilityCountryCode, getFacilityId } from '#core/session/sessionStore';
import { useAction } from '#ui/data/useAction';
import { type BegunForm, begunForms, forgetTyping, useKeptTyping } from '#ui/dialogs/keptTyping';
import type { Duplicate } from '../services/patient';
import { patientService } from '../services/patientService';
import type { AddedPatient } from '../shared/lastAddedPatient';
import type { FoundPatient } from '../shared/MatchBadge';
import { dialCodeOf } from '../shared/phoneNumbers';
import { type ContactPreference, NOT_ASKED, saveContactPreference } from '../shared/researchQuestion';
import { rowOfExisting } from './addedPatient';
import { type AddedToFacility, addExistingPatient, refusalOf, registerPatient } from './registerPatient';
import {
  type Confirmations,
  checkRegistration,
  duplicateQuery,
  emptyRegistration,
  isOfSamePerson,
  type Named,
  type RegistrationForm,
  type RegistrationProblem,
  registrationBody,
} from './registrationRules';

/** Why nobody can be registered now, or an empty text. */
function useRegistrationGate(facilityId: string | null | undefined): string {
  // The facility is asked about first. The text serves both as the switch and as the message that
  // the actions throw.
  const { has } = usePermissions();
  if (!facilityId) return 'Choose a facility before you register patients.';
  return has('patient', 'create') ? '' : 'You do not have permission to register patients.';
}

export type PatientTab = 'existing' | 'new';

/**
 * `notice` comes only when a known patient was added; a new registration passes none.
 */
export type Added = (patient: AddedPatient, notice?: AddedToFacility) => void;

const NOBODY_CHOSEN =
  'Please search and select a patient from the results. To add a new patient, use the "New Patient" tab.';

/** What is kept of it under names that begin with this. */
export const BEGUN_REGISTRATION = 'patient registration';
export interface BegunRegistration {
  form: RegistrationForm;
  contact: ContactPreference;
}

/** The first step: somebody known elsewhere is added, or a new record is made. */
export function useRegistration(onAdded: Added) {
  const facilityId = getFacilityId();
  const closed = useRegistrationGate(facilityId);
  const [tab, setTab] = useState<PatientTab>('existing');
  // The dial code is read once, on the first render, so a later render does not overwrite what was
  // typed.
  const [form, setForm] = useState(() => emptyRegistration(dialCodeOf(getFacilityCountryCode())));
  const [isTouched, setIsTouched] = useState(false);
  const [photo, setPhoto] = useState<File | null>(null);
  const [contact, setContact] = useState(NOT_ASKED);
  const [problem, setProblem] = useState<RegistrationProblem>();
  const [chosen, setChosen] = useState<FoundPatient | null>(null);
  const [duplicates, setDuplicates] = useState<Duplicate[]>([]);
  const [asksBirth, setAsksBirth] = useState(false);
  // A ref, because `save` reads it in the same run that adds to it, before a new render.
  const confirmed = useRef<Confirmations>({});
  // Patients already restored. If adding one fails after the restore, `chosen` still says
  // inactive, and this keeps the next try from restoring it again.
  const restored = useRef(new Set<string>());
  // Nobody has an identifier yet, and the next patient must not get this text.
  const [place, setPlace] = useState(() => `${BEGUN_REGISTRATION} ${Date.now()}`);
  // An untouched form hands over nothing to keep. The photo is not part of what is kept.
  const forget = useKeptTyping(place, isTouched ? { form, contact } : undefined);
  // Runs once the patient exists, so that the same text is not offered again for a second
  // registration.
  const settle = (patient: Named) => {
    setIsTouched(false);
    forget();
    // Somebody may have typed it all anew, instead of going on with it.
    for (const begun of begunForms<BegunRegistration>(BEGUN_REGISTRATION))
      if (isOfSamePerson(begun.typed.form, patient)) forgetTyping(begun.place);
  };

  const change = (changes: Partial<RegistrationForm>) => {
    setForm(before => ({ ...before, ...changes }));
    setIsTouched(true);
    setProblem(undefined);
    // What was confirmed was confirmed for the person as described before.
    confirmed.current = {};
  };

  const save = useAction(
    async (confirmation: Confirmations = {}) => {
      if (closed) throw new Error(closed);
      // Earlier answers stay: after "create anyway" the server may still ask about the birth, and
      // the next run then carries both confirmations. The facility is always the current one.
      confirmed.current = { ...confirmed.current, ...confirmation, facilityId };
      if (!confirmed.current.createAnyway) {
        // The server looks for duplicates once more, so a failure here may pass.
        const found = await patientService.findDuplicates(duplicateQuery(form)).catch(() => []);
        // Ends the run with nothing saved; the user has to pick one of these people or insist on a
        // new record.
        if (found.length > 0) return setDuplicates(found);
      }
      try {
        // `onMade` fires right after the server made the record, before the photo is stored. A
        // failure after that point no longer leaves the typed text behind.
        const extras = { photo, contact, onMade: () => settle(form) };
        onAdded(await registerPatient(registrationBody(form, confirmed.current), extras));
      } catch (error) {
        // A question from the server is no failure: it opens its own step and the typed text
        // stays. Whatever else went wrong is thrown on for `useAction` to handle.
        const refusal = refusalOf(error);
        if (refusal?.kind === 'duplicates') setDuplicates(refusal.candidates);
        else if (refusal) setAsksBirth(true);
        else throw error;
      }
    },
    { failed: 'Failed to create patient. Please try again.' },
  );

  /** Checked before saving begins: fields that are switched off meanwhile take no focus. */
  const register = () => {
    const wrong = checkRegistration(form);
    setProblem(wrong);
    // The message of an earlier save would otherwise stand beside the new problem.
    if (wrong) save.clearError();
    else return save.run({});
  };

  const add = useAction(
    async (patient: FoundPatient | null) => {
      if (!patient || !patient._id) throw new Error(NOBODY_CHOSEN);
      // `closed` has a text whenever the facility is missing; the second test tells the compiler
      // that `facilityId` is set below.
      if (closed || !facilityId) throw new Error(closed);
      const notice = await addExistingPatient(patient, facilityId, restored.current);
      // Only after the server accepted the patient: if adding fails, the form and its kept text
      // remain.
      settle(patient);
      saveContactPreference(patient._id, contact);
      setDuplicates([]);
      onAdded(rowOfExisting(patient), notice);
    },
    { failed: 'The patient could not be added to this facility. Please try again.' },
  );

  return {
    closed,
    tab,
    setTab: (next: PatientTab) => {
      setTab(next);
      save.clearError();
      add.clearError();
    },
    form,
    change,
    isTouched: isTouched || photo !== null,
    // Takes up a form begun earlier. It goes through `change`, so it counts as touched and carries
    // no confirmation over from the form before it. Taking its `place` as well keeps further
    // typing under the same name instead of making a second copy.
    goOn: (begun: BegunForm<BegunRegistration>) => {
      change(begun.typed.form);
      setContact(begun.typed.contact);
      setPlace(begun.place);
      setTab('new');
    },
    photo,
    setPhoto,
    contact,
    setContact,
    problem,
    chosen,
    setChosen,
    duplicates,
    backToForm: () => setDuplicates([]),
    // The list of duplicates is emptied only after the save has run, so it stays in view
    // meanwhile.
    createAnyway: async () => {
      await save.run({ createAnyway: true });
      setDuplicates([]);
    },
    asksBirth,
    // "No" closes the question and sends nothing, which leaves the form open for correction.
    answerBirth: (isBornHere: boolean) => {
      setAsksBirth(false);
      if (isBornHere) save.run({ bornHereConfirmed: true });
    },
    save,
    add,
    busy: save.busy || add.busy,
    // `register` checks the fields before it saves; `add` itself refuses when nobody is chosen.
    submit: () => (tab === 'new' ? register() : add.run(chosen)),
  };
}

export type Registration = ReturnType<typeof useRegistration>;
