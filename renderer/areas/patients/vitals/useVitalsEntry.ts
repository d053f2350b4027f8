/*
 * Holds the vitals that are being entered for one patient and saves them with one call per
 * reading. Until a date or time is set, the draft follows the clock; a save that passes the checks
 * fixes the moment. Readings go out side by side, so some can be stored while others fail: the
 * stored ones are reported and cleared, and the first failure is thrown. A save without failure
 * hands its critical values to the completion step, which closes the form.
 */
import { useState } from 'react';
import { contextOf } from '#core/clinical/vitalLimits';
import { asText, idOf } from '#core/kit/answers';
import { watchQueuedWrites } from '#core/offline/queuedWrites';
import { tellUnsentAlarm } from '#ui/clinical/tellUnsentAlarm';
import { tellDone } from '#ui/data/tellDone';
import { useAction } from '#ui/data/useAction';
import { useMinute } from '#ui/data/useMinute';
import { patientName } from '#ui/people/patientFacts';
import { patientService } from '../services/patientService';
import type { AddVitalsModalProps } from '../shared/vitals/AddVitalsModal';
import {
  clockFields,
  criticalOf,
  type EntryType,
  enteredText,
  newDraft,
  readingsOf,
  saveErrorText,
  VITAL_KINDS,
  withoutVital,
} from './vitalsEntryRules';

const NO_IDENTIFIER = 'Cannot save: this patient record carries no ID. Reopen it from the patient list.';

export function useVitalsEntry({ patient, type, visitLink, onClose, onSaved }: AddVitalsModalProps) {
  const [typed, setDraft] = useState(() => newDraft());
  // Measured over midnight, or written down after a long talk: until somebody says when, it is the time of saving.
  const [isTimed, setTimed] = useState(false);
  const minute = useMinute();
  // The clock fields come last and cover the typed date and time, so those in the state count only
  // once isTimed is set.
  const draft = isTimed ? typed : { ...typed, ...clockFields(minute) };
  const [active, setActive] = useState<EntryType>(type ?? 'bp');
  const [saved, setSaved] = useState<EntryType[]>([]);

  const saveVitals = async () => {
    const patientId = idOf(patient) || asText(patient.patientId);
    if (!patientId) throw new Error(NO_IDENTIFIER);
    const timed = isTimed ? draft : { ...draft, ...clockFields() };
    // This throws on a wrong entry before any state changes, so the clock of a refused draft keeps
    // running.
    const readings = readingsOf(timed, visitLink);
    // A second try is about the same measurement.
    setDraft(now => ({ ...now, date: timed.date, time: timed.time }));
    setTimed(true);
    // allSettled waits for every call and keeps their order; the filter below pairs each result
    // with its reading by place.
    const { value: results, waits } = await watchQueuedWrites(() =>
      Promise.allSettled(readings.map(reading => patientService.recordVitals(patientId, reading))),
    );
    const stored = readings.filter((_, place) => results[place]?.status === 'fulfilled');
    const failure = results.find(result => result.status === 'rejected');
    const context = contextOf(patient, timed.date);
    if (failure) {
      // What the server has leaves the form: the next try sends only the rest.
      const types = stored.map(reading => reading.type as EntryType);
      setDraft(now => types.reduce(withoutVital, now));
      setSaved(before => [...before, ...types]);
      const others = VITAL_KINDS.map(kind => kind.type).filter(kind => !types.includes(kind));
      // Computed from timed, because the setDraft above does not change the values this run holds.
      // The throw below keeps onDone for full success, so the alarm for a partial save is raised
      // here.
      const critical = criticalOf(others.reduce(withoutVital, timed), context);
      if (waits) tellUnsentAlarm(patientName(patient), critical.join(', '));
    }
    // Runs before the throw, so the caller also hears of readings stored beside a failed one.
    for (const reading of stored) onSaved?.({ ...reading, patientId });
    if (failure) throw new Error(saveErrorText(failure.reason));
    return criticalOf(timed, context);
  };

  const save = useAction(saveVitals, {
    done: false,
    onDone: (critical, waits) => {
      tellDone('Vitals recorded successfully', waits);
      if (waits) tellUnsentAlarm(patientName(patient), critical.join(', '));
      onClose();
    },
  });
  const isTouched =
    VITAL_KINDS.some(kind => enteredText(draft, kind.type)) || Object.values(draft.notes).some(Boolean);
  return {
    draft,
    change: (part: Partial<typeof draft>) => {
      const isTime = part.date !== undefined || part.time !== undefined;
      // Changing only the time also stores the date on show, and the reverse; otherwise the
      // untouched half would fall back to the older one in the state. The part comes last, so the
      // new value wins.
      setDraft(now => ({ ...now, ...(isTime && { date: draft.date, time: draft.time }), ...part }));
      if (isTime) setTimed(true);
    },
    active,
    setActive,
    saved,
    save,
    isTouched,
  };
}
