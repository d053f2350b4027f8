import { UnstyledButton } from '@mantine/core';
import { IconCircleCheckFilled } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { patientService } from '#areas/patients/services/patientService';
import { useGivenInTheatre } from '#areas/patients/shared/medicines/useGivenInTheatre';
import { nameWithMark } from '#core/display/babies';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { PageCard } from '#ui/page/PageCard';
import { patientAge, patientName } from '#ui/people/patientFacts';
import { SteadyList } from '#ui/table/SteadyList';
import type { PatientDoses } from '../services/medicationAdministrationRules';
import { useOnCallList } from '../shared/useDoctorsNow';
import { waitsUntil } from './doseTexts';
import type { RoundStop } from './round';
import { usePatientMedicines } from './usePatientMedicines';

type StopState = 'unknown' | 'open' | 'unsure' | 'done' | 'quiet';

/** Recorded here, but the server has not confirmed them or has refused them: somebody has to look. */
const unsureDoses = ({ recorded }: PatientDoses) =>
  recorded.filter(({ record }) => record?.state === 'unclear' || record?.state === 'refused').length;

/** Two nurses may have given the same dose, one of them without a line. */
const isEnteredTwice = ({ recorded }: PatientDoses) => recorded.some(({ record }) => record?.other);

/** Whether any may be due now, as only its order tells. A patch whose day is to come asks nobody. */
const hasUnplanned = ({ unplanned }: PatientDoses, now: number) =>
  unplanned.some(({ isGapUsual, nextFrom = '' }) => isGapUsual || !(Date.parse(nextFrom) > now));

/** Whether somebody waits for a medicine, got all of them, or has none at this hour. */
function stateOf(doses: PatientDoses | undefined, now: number): StopState {
  if (!doses) return 'unknown';
  if (doses.toGive.length > 0) return 'open';
  if (unsureDoses(doses) > 0) return 'unsure';
  if (hasUnplanned(doses, now)) return 'quiet';
  return doses.recorded.length > 0 ? 'done' : 'quiet';
}

interface StopProps {
  stop: RoundStop;
  isOpen: boolean;
  onOpen: (id: string) => void;
  onState: (id: string, state: StopState) => void;
}

function Stop({ stop, isOpen, onOpen, onState }: StopProps) {
  const { patient, bed } = stop;
  const [isLoaded, setLoaded] = useState(false);
  const operations = useGivenInTheatre(patient._id, { when: isLoaded, every: 0 });
  const { loaded, doses, now } = usePatientMedicines(patient._id, undefined, operations.data);
  const state = stateOf(doses, now);
  useEffect(() => onState(patient._id, state), [onState, patient._id, state]);
  // Asked for before anybody opens them, they are known at the bedside when the line is lost there.
  const isKnown = doses !== undefined;
  useEffect(() => {
    if (!isKnown) return;
    patientService.getAllergies(patient._id).catch(() => {});
    setLoaded(true);
  }, [patient._id, isKnown]);
  const late = doses?.toGive.filter(dose => dose.state === 'overdue' && !waitsUntil(dose, now)).length ?? 0;
  // Nobody on the ward can give those, and somebody may have to call the pharmacy.
  const atPharmacy = doses?.toGive.filter(({ row }) => !row.isDispensed).length ?? 0;
  const early = doses?.toGive.filter(dose => dose.row.isDispensed && waitsUntil(dose, now)).length ?? 0;
  const here = (doses?.toGive.length ?? 0) - atPharmacy - early;
  const open = [
    here > 0 && `${here} to give`,
    early > 0 && `${early} too early`,
    atPharmacy > 0 && `${atPharmacy} at the pharmacy`,
  ];
  const next = doses?.later[0];
  const isTwice = doses !== undefined && isEnteredTwice(doses);
  const texts: Record<StopState, string> = {
    unknown: loaded.error ? 'could not be loaded' : '…',
    open: open.filter(Boolean).join(', '),
    unsure: `${doses && unsureDoses(doses)} not confirmed`,
    done: next ? `done, next ${momentText(next.scheduledTime)}` : 'all recorded',
    quiet: next
      ? `next at ${momentText(next.scheduledTime)}`
      : doses && hasUnplanned(doses, now)
        ? 'times not planned'
        : 'nothing in this shift',
  };
  return (
    <UnstyledButton
      className="mr-stop"
      aria-current={isOpen ? 'true' : undefined}
      data-quiet={state === 'quiet' || undefined}
      data-away={Boolean(patient.away) || undefined}
      onClick={() => onOpen(patient._id)}
    >
      <span>{bed}</span>
      <strong>
        {nameWithMark(patientName(patient), patient)}{' '}
        {doses?.toGive[0]?.isNow && <Tag color="critical">STAT</Tag>}
      </strong>
      <small>
        {[patientAge(patient), patient.away, texts[state]].filter(Boolean).join(' · ')}
        {isTwice && <span className="mr-late"> · given twice?</span>}
      </small>
      {late > 0 && <small className="mr-late">{late} late</small>}
      {state === 'done' && !isTwice && <IconCircleCheckFilled size={14} aria-hidden />}
    </UnstyledButton>
  );
}

interface RoundListProps {
  stops: readonly RoundStop[];
  openId: string | undefined;
  onOpen: (id: string) => void;
}

/** Everybody on the nurse's way, with what they still wait for. */
export function RoundList({ stops, openId, onOpen }: RoundListProps) {
  const [states, setStates] = useState<Readonly<Record<string, StopState>>>({});
  const [onState] = useState(
    () => (id: string, state: StopState) =>
      setStates(before => (before[id] === state ? before : { ...before, [id]: state })),
  );
  useOnCallList();
  const known = stops.map(stop => states[stop.patient._id]);
  const done = known.filter(state => state === 'done').length;
  const all = known.filter(state => state !== 'quiet').length;
  return (
    <nav className="mr-stops" aria-label="Medicine round">
      <PageCard title="Medicine round" tools={<small>{`${done} of ${all} done`}</small>} flush>
        <SteadyList as="div">
          {stops.map(stop => (
            <Stop
              key={stop.patient._id}
              stop={stop}
              isOpen={stop.patient._id === openId}
              onOpen={onOpen}
              onState={onState}
            />
          ))}
        </SteadyList>
      </PageCard>
    </nav>
  );
}
