import { useEffect, useRef, useState } from 'react';
import { namesNoAllergy } from '#core/clinical/allergyState';
import { inOtherWords } from '#core/http/ApiError';
import { asText, type Fields, firstOf } from '#core/kit/answers';
import { apiErrorMessage } from '#core/kit/errors';
import { useAction } from '#ui/data/useAction';
import { useDraft } from '#ui/dialogs/useDraft';
import { createEhrPatient, filled, findEhrPatients, recordBody } from '../services/healthRecords';
import { type LabPatient, labPatientsService } from '../services/labPatientsService';
import { registerLater } from '../services/patientsToRegister';
import {
  checkPatient,
  copyOfMatch,
  EMPTY_PATIENT,
  isWholePerson,
  mergeMatches,
  type PatientForm,
  type PatientMatch,
  type PatientSearchForm,
  partedName,
  patientBody,
} from './lookupRules';

const SEARCH_FAILED = 'Search failed. Please try again.';
const CLOSES_AFTER = 2500;

interface Found {
  matches: PatientMatch[];
  /** Who could not be searched: somebody unknown here may be known there. */
  notAsked: string;
}

/** Both servers side by side. One that fails narrows what is found; "nobody" would then be a guess. */
async function findPerson(
  fields: Fields,
  searchOwn = labPatientsService.searchLabPatientsByDemographics,
): Promise<Found> {
  const [own, records] = await Promise.allSettled([searchOwn(fields), findEhrPatients(fields)]);
  const elsewhere = records.status === 'fulfilled' ? records.value : [];
  if (own.status === 'rejected' && elsewhere.length === 0) throw own.reason;
  const notAsked =
    records.status === 'rejected' ? 'The health records' : own.status === 'rejected' ? 'This laboratory' : '';
  return { matches: mergeMatches(own.status === 'fulfilled' ? own.value : [], elsewhere), notAsked };
}

async function findLike(form: PatientSearchForm): Promise<Found> {
  const { phoneNumber: phone, dateOfBirth, firstName, lastName } = form;
  const person = { firstName: firstName.trim(), lastName: lastName.trim(), phone };
  const asked = filled({ ...person, dateOfBirth: dateOfBirth.split('T')[0] });
  if (isWholePerson(form)) return findPerson(asked);
  const searchOwn = () => labPatientsService.searchLabPatients(filled({ ...form }));
  // A newborn may have no first name yet.
  if (!person.firstName && person.lastName && dateOfBirth) return findPerson(asked, searchOwn);
  return { matches: await searchOwn(), notAsked: '' };
}

interface Registered {
  patient: LabPatient;
  number: string;
  /** The health records did not take them: whoever treats the patient there reads nothing of it. */
  allergiesHereOnly: readonly string[];
}

interface LookupOptions {
  onPatient: (patient: LabPatient) => void;
  onClose: () => void;
}

/** Finds a patient on both servers, takes them on, or registers them. */
export function usePatientLookup({ onPatient, onClose }: LookupOptions) {
  const [matches, setMatches] = useState<PatientMatch[]>();
  const [notAsked, setNotAsked] = useState('');
  const [duplicates, setDuplicates] = useState<PatientMatch[]>([]);
  const [registered, setRegistered] = useState<Registered>();
  const isSure = useRef(false);
  // A second try after the laboratory failed must not register the same person twice.
  const inRecords = useRef({ sent: '', number: '' });

  const close = useRef(onClose);
  useEffect(() => {
    close.current = onClose;
  });
  useEffect(() => {
    if (!registered || registered.allergiesHereOnly.length > 0) return;
    const timer = setTimeout(() => close.current(), CLOSES_AFTER);
    return () => clearTimeout(timer);
  }, [registered]);

  const search = useAction(
    async (form: PatientSearchForm) => {
      if (Object.keys(filled({ ...form })).length === 0) return;
      setMatches(undefined);
      let found = await findLike(form);
      // "Nobody" would lead to registering the same person once more.
      const parted = partedName(form);
      if (found.matches.length === 0 && parted) found = await findLike(parted);
      setMatches(found.matches);
      setNotAsked(found.notAsked);
    },
    { done: false, failed: SEARCH_FAILED, onFailed: () => setMatches(undefined) },
  );

  const take = useAction(
    // Whoever is registered already may have been asked about allergies before somebody saw that.
    async (match: PatientMatch, told: readonly string[] = []) => {
      const patient: LabPatient =
        match._source === 'ehr' ? await labPatientsService.createLabPatient(copyOfMatch(match)) : match;
      const allergies = told.filter(name => !namesNoAllergy(name));
      if (allergies.length > 0) await labPatientsService.addAllergies(patient._id, allergies);
      return patient;
    },
    {
      done: false,
      failed: 'Could not add this patient to the lab. Please try again.',
      onDone: patient => {
        onPatient(patient);
        onClose();
      },
    },
  );

  /** Nothing where the health records did not take them. */
  async function numberInRecords(body: Fields): Promise<string | undefined> {
    const sent = JSON.stringify(recordBody(body));
    if (inRecords.current.sent === sent) return inRecords.current.number;
    try {
      // Whoever has looked at those who are alike has said that it is none of them.
      const patient = await createEhrPatient({
        ...recordBody(body),
        ...(isSure.current && { forceCreateNew: true }),
      });
      const number = asText(firstOf(patient.mrn, patient.veltoId));
      inRecords.current = { sent, number };
      return number;
    } catch {
      return undefined;
    }
  }

  async function register(form: PatientForm): Promise<Registered> {
    if (!isSure.current) {
      const { firstName, lastName, dateOfBirth, phoneNumber: phone, nationalId: identifier } = form;
      const person = { firstName: firstName.trim(), lastName: lastName.trim(), phone, identifier };
      // A check that cannot be made stops nobody who stands at the counter.
      const asked = filled({ ...person, dateOfBirth: dateOfBirth.split('T')[0] });
      const found = await findPerson(asked).then(
        ({ matches: alike }) => alike,
        () => [],
      );
      if (found.length > 0) {
        setDuplicates(found);
        throw new Error('Somebody like this is registered already. Is it one of these people?');
      }
    }
    const body = patientBody(form);
    const veltoId = await numberInRecords(body);
    try {
      const patient = await labPatientsService.createLabPatient({ ...body, ...(veltoId && { veltoId }) });
      if (veltoId === undefined && patient._id) registerLater(patient._id);
      return {
        patient,
        number: patient.veltoId || patient.mrn,
        allergiesHereOnly: form.allergies.filter(name => veltoId === undefined && !namesNoAllergy(name)),
      };
    } catch (failure) {
      throw inOtherWords(failure, apiErrorMessage(failure, 'Failed to add patient. Please try again.'));
    } finally {
      isSure.current = false;
    }
  }
  const draft = useDraft({
    first: EMPTY_PATIENT,
    check: checkPatient,
    save: register,
    done: false,
    onDone: found => {
      setDuplicates([]);
      setRegistered(found);
      onPatient(found.patient);
    },
  });

  return {
    matches,
    notAsked,
    search,
    take,
    draft,
    duplicates,
    registered,
    registerAnyway: () => {
      isSure.current = true;
      draft.submit();
    },
  };
}
