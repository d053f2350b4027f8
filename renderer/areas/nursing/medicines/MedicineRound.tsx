import { Alert, Button } from '@mantine/core';
import { IconAlertTriangle, IconArrowRight } from '@tabler/icons-react';
import { type ReactNode, useMemo, useState } from 'react';
import { placeOf } from '#areas/patients/shared/presentVisit';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { nameWithMark } from '#core/display/babies';
import { idOf } from '#core/kit/answers';
import type { StoredSessionUser } from '#core/session/sessionStore';
import { Loaded, LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useAllThere } from '#ui/data/useAllThere';
import { useLoaded } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { patientName } from '#ui/people/patientFacts';
import { loadActiveShift } from '../services/activeShift';
import { formerShift, getCurrentShift } from '../services/shifts';
import { useMyPatients } from '../shared/useMyPatients';
import { MarPanel } from './MarPanel';
import { RoundList } from './RoundList';
import { isIdentified, loadStopPatient, type RoundStop, stopsOf } from './round';
import './medicine-round.css';

interface MedicineRoundProps {
  user: StoredSessionUser;
  /** Somebody who may lie in another nurse's bed. */
  patientId?: string;
  /** Shows the medicines of everybody in the facility. */
  onAll: () => void;
}

/**
 * Whoever she had in the shift before, for when nobody says who is hers now: the line may be lost just as one shift
 * follows another, and the medicines of these patients lie on this device.
 */
function useFormerRound(user: StoredSessionUser, isAsked: boolean) {
  const current = getCurrentShift();
  return useLoaded({
    remember: 'nursing.formerRound',
    choice: [idOf(user), current],
    when: isAsked,
    load: async signal => {
      const { beds, shiftType, failed } = await loadActiveShift(idOf(user), formerShift(current), signal);
      if (failed) throw failed;
      return { shiftType, stops: stopsOf(beds) };
    },
  });
}

/**
 * The round begins with whoever can't wait. Its order then stays, whatever is given or ordered meanwhile: "Next" must leave
 * nobody out.
 */
function useUrgentFirst(stops: readonly RoundStop[]): readonly RoundStop[] {
  const [kept, setKept] = useState<readonly string[]>();
  const first = kept ?? stops.filter(({ isUrgent }) => isUrgent).map(({ patient }) => patient._id);
  if (!kept && stops.length > 0) setKept(first);
  const isFirst = ({ patient }: RoundStop) => first.includes(patient._id);
  return stops.toSorted((a, b) => Number(isFirst(b)) - Number(isFirst(a)));
}

/** What is younger is not asked for again. */
const JUST_NOW = 3000;

/** The nurse's patients at the left, the medicines of one of them at the right. */
export function MedicineRound(props: MedicineRoundProps) {
  const mine = useMyPatients(props.user);
  const [opened] = useState(Date.now);
  // The list of another screen, of a while ago, does not tell who can't wait now.
  const isOfNow = mine.loadedAt > opened - JUST_NOW;
  const isThere = useAllThere({ ...mine, data: isOfNow ? mine.data : undefined });
  return isThere ? <Round {...props} /> : <SkeletonRows />;
}

function Round({ user, patientId, onAll }: MedicineRoundProps) {
  const [chosen, setChosen] = useState(patientId);
  const mine = useMyPatients(user);
  const beds = mine.data?.rosterBeds;
  const own = useMemo(() => stopsOf(beds ?? []), [beds]);
  const isUnknown = own.length === 0 && (mine.data ? mine.data.roster === null : Boolean(mine.error));
  const former = useFormerRound(user, isUnknown);
  const stops = useUrgentFirst(own.length > 0 ? own : (former.data?.stops ?? []));
  // Whoever turned to the tray must find the same patient: beds change, and the one who is open stays.
  const openId = chosen ?? stops[0]?.patient._id;
  if (openId !== chosen) setChosen(openId);
  const at = stops.findIndex(({ patient }) => patient._id === openId);
  const next = stops[at + 1];
  const [last, setLast] = useState<RoundStop>();
  if (stops[at] && stops[at] !== last) setLast(stops[at]);
  const gone = !stops[at] && last?.patient._id === openId ? last : undefined;
  const open = async (id: string) => {
    if (id !== openId && (await mayLeave())) setChosen(id);
  };
  const panel = openId && (
    <OpenPatient
      key={openId}
      id={openId}
      stop={stops[at]}
      gone={gone}
      actions={
        (at >= 0 || gone) &&
        next && (
          <Button
            variant="default"
            rightSection={<IconArrowRight size={16} />}
            onClick={() => open(next.patient._id)}
          >
            Next: {next.bed}
          </Button>
        )
      }
    />
  );
  const notice =
    isUnknown && former.data && stops.length > 0 ? (
      <Alert role="status" color="warning" mb="md" p="xs">
        Who is in your beds now could not be looked up. These are your patients of the {former.data.shiftType}{' '}
        shift.{' '}
        <Button variant="subtle" size="compact-xs" onClick={mine.reload} loading={mine.refreshing}>
          Try again
        </Button>
      </Alert>
    ) : (
      (!openId || stops.length > 0) && (
        <Loaded
          from={mine}
          failed="Your patients of this shift could not be loaded."
          isEmpty={({ roster }) => roster !== null && stops.length === 0}
          empty={
            <EmptyState
              title="You have no beds in this shift"
              action={{ label: 'Show all patients with medicines', onClick: onAll }}
            />
          }
        >
          {({ active }) =>
            stops.length === 0 && (
              <LoadFailed
                error={active?.failed}
                what="Your patients of this shift could not be loaded."
                onRetry={mine.reload}
              />
            )
          }
        </Loaded>
      )
    );
  // One tree, whatever becomes of her beds: a form that is open in it keeps what was typed.
  return (
    <>
      {notice}
      <div className="mr-columns" data-alone={stops.length === 0 || undefined}>
        {stops.length > 0 && <RoundList stops={stops} openId={openId} onOpen={open} />}
        {panel}
      </div>
    </>
  );
}

const NOBODY = {};

interface OpenPatientProps {
  id: string;
  stop: RoundStop | undefined;
  /** Where they lay until they left her beds. */
  gone: RoundStop | undefined;
  actions: ReactNode;
}

function OpenPatient({ id, stop, gone, actions }: OpenPatientProps) {
  const known = (stop ?? gone)?.patient;
  const record = useLoaded({
    choice: [id],
    load: signal => loadStopPatient(id, known, signal),
    changes: ['patients'],
  });
  const patient = record.data ?? (known && isIdentified(known) ? known : undefined);
  // Of somebody in a colleague's bed no stop of this round says where it is.
  const visit = usePresentVisit(stop ? '' : id, patient ?? NOBODY);
  if (!patient) return <SkeletonRows />;
  const place = stop
    ? [patient.away, `${stop.wardName}, ${stop.bed}`].filter(Boolean).join(' · ')
    : placeOf(visit ?? { ward: '', bed: '' }, patient.away);
  return (
    <div>
      {gone && (
        <Alert role="alert" color="warning" mb="sm" p="xs" icon={<IconAlertTriangle size={18} />}>
          <b>{nameWithMark(patientName(patient), patient)} is no longer in your beds.</b>
        </Alert>
      )}
      <MarPanel patient={patient} place={place} actions={actions} />
    </div>
  );
}
