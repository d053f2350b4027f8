import { ActionIcon, Button, Popover } from '@mantine/core';
import { IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { fastsAt } from '#areas/catering/services/bedMeal';
import { fastText, useDietOf } from '#areas/catering/shared/PatientFast';
import type { Patient } from '#areas/patients/services/patient';
import { awaited, usePatientAllergies } from '#areas/patients/services/usePatientAllergies';
import { usePatientRecord } from '#areas/patients/services/usePatientRecord';
import { GivenInTheatre } from '#areas/patients/shared/medicines/GivenInTheatre';
import { useGivenInTheatre } from '#areas/patients/shared/medicines/useGivenInTheatre';
import { isPatientDeceased } from '#areas/patients/shared/patientState';
import type { TheatreMedicines } from '#areas/theatre/services/dosesInTheatre';
import { allergiesInWords, everyAllergy } from '#core/clinical/allergyState';
import { nameWithMark } from '#core/display/babies';
import { counted } from '#core/display/counts';
import { isRefusal } from '#core/http/ApiError';
import { byServers } from '#core/http/serverTime';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAction } from '#ui/data/useAction';
import { useAllThere } from '#ui/data/useAllThere';
import type { LoadedState } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { printElement } from '#ui/files/print';
import { PageCard } from '#ui/page/PageCard';
import { PatientBar } from '#ui/people/PatientBar';
import { patientName, patientNumber } from '#ui/people/patientFacts';
import { usePatientWarnings } from '#ui/people/patientWarnings';
import {
  type MarDose,
  type OpenDose,
  openDosesOf,
  type PatientDoses,
  withOpenDose,
} from '../services/medicationAdministrationRules';
import { keepDoctorsOf } from '../shared/useDoctorsNow';
import { DoseRow, RecordedDose } from './DoseRow';
import { childWeightText, isByMouth } from './doseTexts';
import { useIsOnline, usePatientMedicines } from './usePatientMedicines';
import './medicine-round.css';

export interface MarPanelProps {
  /** The record, or as much of it as is known: at least its identifier. */
  patient: Patient;
  /** Ward and bed. */
  place?: string;
  /** Beside the patient's name, such as the way to the next one. */
  actions?: ReactNode;
  /** After each dose that was recorded. */
  onRecorded?: () => void;
}

const OLDEST_PLAN_MS = 12 * 3_600_000;

function headOf({ toGive, later }: PatientDoses): string {
  const next = later[0] && `later this shift: ${later.length}, next at ${momentText(later[0].scheduledTime)}`;
  const first = toGive[0]?.isNow ? 'STAT' : 'late ones';
  const now = toGive.length > 0 ? `${counted(toGive.length, 'dose')}, ${first} first` : 'nothing now';
  return [now, next].filter(Boolean).join(' · ');
}

interface GroupProps {
  title: string;
  note?: string;
  /** At the right of its head. */
  aside?: ReactNode;
  children: ReactNode;
}

const Group = ({ title, note, aside, children }: GroupProps) => (
  <section aria-label={title}>
    <div className="mr-group">
      <h3>
        {title} {note && <small>{note}</small>}
      </h3>
      {aside}
    </div>
    <ul className="mr-list">{children}</ul>
  </section>
);

/** So long the doses wait for what was given in theatre: two answers one after the other, on the ordinary line of a hospital. */
const PATIENCE_MS = 1500;
/** A low pressure and a child's weight stand beside the doses. */
const READINGS = ['patient-vitals'];

/**
 * Where a note stands that may come after the doses: above them if it is there when they are first drawn, else below, since
 * whatever pushes them down leads a finger to another dose. Nothing as long as they wait for it.
 */
function useNotePlace(note: LoadedState<readonly unknown[]>, areDosesThere: boolean) {
  const [place, setPlace] = useState<'above' | 'below'>();
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setLate(true), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!place && areDosesThere && (note.data || note.error || isLate))
    setPlace(note.data?.length ? 'above' : 'below');
  return place;
}

function lateText({ data, error }: LoadedState<readonly TheatreMedicines[]>): string {
  if (!data) return error ? 'not loaded' : 'still loading';
  if (data.length === 0) return '';
  if (!data.every(({ agents }) => agents?.length)) return 'ask';
  const names = data.flatMap(({ agents = [] }) => agents.map(({ drug }) => drug.toLowerCase()));
  return counted(new Set(names).size, 'medicine');
}

/** Leads to the note that came too late to stand above the doses, and moves none of them: its place is kept free. */
function LateNote({ patientId }: { patientId: string }) {
  const operations = useGivenInTheatre(patientId);
  const text = lateText(operations);
  const words = text && `Given in theatre: ${text}`;
  return (
    <div className="mr-late-note">
      {operations.data?.length ? (
        <Popover position="bottom-end" width={480} withinPortal>
          <Popover.Target>
            <Button variant="light" color="warning" size="compact-xs">
              {words}
            </Button>
          </Popover.Target>
          <Popover.Dropdown aria-label="Given in theatre">
            <GivenInTheatre patientId={patientId} />
          </Popover.Dropdown>
        </Popover>
      ) : (
        words && <Tag color="warning">{words}</Tag>
      )}
    </div>
  );
}

/** One patient's medicines of this shift: what is to be given, and what was recorded. */
export const MarPanel = (props: MarPanelProps) => <Panel key={props.patient._id} {...props} />;

function Panel({ patient, place, actions, onRecorded }: MarPanelProps) {
  const [open, setOpen] = useState<OpenDose>();
  const [turns, setTurns] = useState(0);
  const show = (next?: OpenDose) => {
    setOpen(next);
    setTurns(turns => turns + 1);
  };
  const operations = useGivenInTheatre(patient._id);
  const {
    loaded,
    doses: found,
    now,
  } = usePatientMedicines(patient._id, open?.dose, operations.data, READINGS);
  const isFound = found !== undefined;
  useEffect(() => {
    if (isFound) keepDoctorsOf(patient._id).catch(() => {});
  }, [isFound, patient._id]);
  const doses = found && withOpenDose(found, open);
  const allergies = usePatientAllergies(patient);
  const told = usePatientWarnings(patient);
  const { lowPressure, allergiesBeside } = loaded.data?.sources.view ?? {};
  const warnings = lowPressure ? [...told, { kind: 'reading', text: lowPressure, isUrgent: false }] : told;
  const record = usePatientRecord(patient._id);
  const { pregnancy } = record.data ?? patient;
  const dietOf = useDietOf(patient._id);
  const { data: diet, error: dietError } = dietOf;
  // What speaks against a dose takes a line of its own: coming late, it would lead a finger to another medicine.
  const areDangersThere = useAllThere(dietOf, record, awaited(allergies.allergies));
  const notePlace = useNotePlace(operations, isFound && areDangersThere);
  // Until when, and why, stands with the diet: here it is said at each dose.
  const fast =
    diet && fastsAt(diet, now)
      ? `${fastText(diet, '').split(',')[0]}: nothing by mouth`
      : !diet && dietError && !isRefusal(dietError)
        ? 'Whether they fast could not be loaded: ask before anything is swallowed'
        : '';
  const isOnline = useIsOnline();
  // By yesterday's plan nobody gives medicines: most of it was given meanwhile.
  const isOutdated =
    loaded.fromCache && loaded.loadedAt > 0 && now - byServers(loaded.loadedAt) > OLDEST_PLAN_MS;
  const stopped = isPatientDeceased(patient) ? 'Deceased' : isOutdated ? 'Plan too old' : undefined;
  const sheet = useRef<HTMLDivElement>(null);
  // The question before a dose names the very baby, also among twins without names.
  const name = nameWithMark(patientName(patient), patient);
  const print = useAction(
    async () => {
      if (sheet.current)
        await printElement(sheet.current, {
          title: 'Medicines',
          foot: `${name} · ${patientNumber(patient)}`,
        });
    },
    { done: false, failed: 'Printing failed. Check that a printer is available.' },
  );
  // They come with the doses, too: the record may be missing on this device.
  const beside = allergiesBeside ?? allergies.allergies.beside;
  const every = everyAllergy({ ...allergies.allergies, beside });
  const dangers = [fast, allergiesInWords(every), pregnancy?.weeks, ...warnings.map(({ text }) => text)];
  const listed = doses
    ? [turns, doses.recorded.length, ...openDosesOf(doses).map(({ key }) => key), ...dangers].join()
    : '';
  const rowOf = (place: OpenDose['place']) => (dose: MarDose) => (
    <DoseRow
      key={dose.key}
      dose={dose}
      listed={listed}
      patientName={name}
      now={now}
      isOnline={isOnline}
      allergies={every}
      warnings={warnings}
      pregnancy={pregnancy}
      fast={isByMouth(dose.row) ? fast : ''}
      stopped={stopped}
      isOpen={open?.dose.key === dose.key}
      // Something typed for one dose must not vanish because another one is opened.
      onOpen={async () => {
        if (!(await mayLeave())) return;
        show({ dose, place });
      }}
      onClose={() => show()}
      onLookAgain={loaded.reload}
      onRecorded={() => {
        void loaded.reload();
        onRecorded?.();
      }}
    />
  );
  return (
    <div className="mr-main" ref={sheet}>
      <PatientBar
        patient={patient}
        {...allergies}
        place={[place, childWeightText(loaded.data?.sources.view)].filter(Boolean).join(' · ')}
        actions={
          <>
            <ActionIcon aria-label="Print the record" size="lg" onClick={() => print.run()}>
              <IconPrinter size={20} />
            </ActionIcon>
            {actions}
          </>
        }
      />
      <ActionError of={print} />
      {notePlace !== 'below' && <GivenInTheatre patientId={patient._id} />}
      <PageCard flush>
        <Loaded from={loaded} failed="The medicines could not be loaded.">
          {() =>
            !doses || !notePlace ? (
              <SkeletonRows />
            ) : (
              <>
                {loaded.fromCache && (
                  <p className="mr-warning" role="status">
                    Doses that others have recorded since then are not known here. Ask before you give one.
                  </p>
                )}
                <Group
                  title="To give now"
                  note={headOf(doses)}
                  aside={notePlace === 'below' && <LateNote patientId={patient._id} />}
                >
                  {doses.toGive.map(rowOf('toGive'))}
                </Group>
                {doses.asNeeded.length > 0 && (
                  <Group title="As needed">{doses.asNeeded.map(rowOf('asNeeded'))}</Group>
                )}
                {doses.unplanned.length > 0 && (
                  <Group title="Times not planned: see the order">
                    {doses.unplanned.map(rowOf('unplanned'))}
                  </Group>
                )}
                {doses.later.length > 0 && (
                  <Group title="Later this shift">{doses.later.map(rowOf('later'))}</Group>
                )}
                {doses.recorded.length > 0 && (
                  <Group
                    title="Recorded this shift"
                    note={`${counted(doses.recorded.length, 'dose')}, latest first`}
                  >
                    {doses.recorded.map(dose => (
                      <RecordedDose key={dose.key} dose={dose} />
                    ))}
                  </Group>
                )}
                {doses.paused.length > 0 && (
                  <p className="mr-rest">
                    Paused until a doctor confirms it:{' '}
                    {doses.paused.map(({ facts }) => facts.name).join(', ')}
                  </p>
                )}
                {doses.notNow.length > 0 && (
                  <p className="mr-rest">
                    No dose in this shift:{' '}
                    {doses.notNow
                      .map(({ facts, isOnHold }) =>
                        isOnHold ? `${facts.name} (on hold at the pharmacy)` : facts.name,
                      )
                      .join(', ')}
                  </p>
                )}
              </>
            )
          }
        </Loaded>
      </PageCard>
      {notePlace === 'below' && (
        <div className="mr-below">
          <GivenInTheatre patientId={patient._id} />
        </div>
      )}
    </div>
  );
}
