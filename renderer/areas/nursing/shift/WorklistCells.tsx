import { UnstyledButton } from '@mantine/core';
import { IconClipboardCheck, IconHeartbeat, IconPill } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { ED_STATUS_CHIPS } from '#areas/emergency/vocabulary';
import { AllergyTags } from '#areas/patients/shared/AllergyTags';
import { ConditionTag } from '#areas/patients/shared/ConditionTag';
import { VitalChip } from '#areas/patients/shared/vitals/VitalsChips';
import {
  tilesOfRow,
  urgentTilesOf,
  type VitalsSnapshot,
  type VitalTile,
} from '#areas/patients/shared/vitals/vitalSeverity';
import { allergyState } from '#core/clinical/allergyState';
import { counted } from '#core/display/counts';
import { asText, isRecord, listOf } from '#core/kit/answers';
import { momentText } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PersonCell } from '#ui/people/PersonCell';
import { patientAge } from '#ui/people/patientFacts';
import { type PatientWork, type Work, type WorkKind, workTimeText } from './dueWork';
import { ACUITY_WEIGHTS, keyOfRow, type NurseRow } from './worklistRow';
import { needsTriage } from './worklistRules';
import { ownerOfRow, vitalsOfRow } from './worklistVitals';

export const TwoLines = ({ under, children }: { under: ReactNode; children: ReactNode }) => (
  <span className="ns-two">
    {children}
    <small>{under}</small>
  </span>
);

const ACUITY_COLORS = ['neutral', 'good', 'info', 'warning', 'critical'];

export function PatientOfRow({ row }: { row: NurseRow }) {
  const { acuity, isDeceased, isUnverified } = row;
  const edStatus = needsTriage(row) ? 'arrived' : row.edStatus.toLowerCase();
  const hasChip = row.type === 'ED' && ED_STATUS_CHIPS.has(edStatus);
  const isLinked = keyOfRow(row) !== '';
  const hasFindings = row.criticalFindings.length > 0;
  const weight = acuity ? ACUITY_WEIGHTS[acuity] : 0;
  const born = {
    dateOfBirth: row.dateOfBirth,
    isDobEstimated: row.dateOfBirthEstimated,
    deceasedDate: row.deceasedDate,
  };
  const age = patientAge(row.dateOfBirth ? born : { age: row.age });
  const facts = isLinked ? [row.mrn, age || 'Age not recorded'].join(' · ') : 'No record linked to this bed';
  return (
    <PersonCell
      name={row.name}
      picture={row.profilePhoto || undefined}
      // A plain text keeps its room beside long ones: "8…" may be 8 years or 82.
      detail={
        isUnverified ? (
          <>
            {facts}
            <span className="ns-asked" title="Identity Unverified">
              {' '}
              · ▲ Unverified
            </span>
          </>
        ) : (
          facts
        )
      }
      isDetailWhole={isUnverified}
      warnings={
        <>
          {isDeceased && <Tag color="neutral">Deceased</Tag>}
          {!isDeceased && hasFindings && <ConditionTag of={row} />}
          {!isDeceased && !hasFindings && weight > 1 && <Tag color={ACUITY_COLORS[weight]}>{acuity}</Tag>}
          {hasChip && <ED_STATUS_CHIPS.Badge of={edStatus} />}
        </>
      }
    />
  );
}

/** When these readings were taken; nothing where each has a time of its own. */
export function sharedTimeOf(tiles: readonly VitalTile[], snapshot: VitalsSnapshot | null) {
  const times = tiles.map(({ series }) => {
    const at = asText(snapshot?.measuredAt?.[series] ?? snapshot?.recordedAt);
    return momentText(at);
  });
  return new Set(times).size === 1 ? times[0] : undefined;
}

interface TimedVitalsProps {
  tiles: readonly VitalTile[];
  snapshot: VitalsSnapshot | null;
  /** After the time, such as a score. */
  also?: ReactNode;
  /** Badges behind all of it. */
  children?: ReactNode;
}

/** Readings over their time. An old one must not pass for one of now because another was taken since. */
export function TimedVitals({ tiles, snapshot, also, children }: TimedVitalsProps) {
  const shared = sharedTimeOf(tiles, snapshot);
  return (
    <TwoLines
      under={
        <>
          {shared}
          {shared && also && ' · '}
          {also} {children}
        </>
      }
    >
      {tiles.map(tile => (
        <VitalChip key={tile.key} of={shared === undefined ? tile : { ...tile, day: '' }} />
      ))}
    </TwoLines>
  );
}

/** The most worrying readings with their time; a reading of another day names it. */
export function VitalsOfRow({ row }: { row: NurseRow }) {
  const snapshot = vitalsOfRow(row);
  const tiles = urgentTilesOf(snapshot, ownerOfRow(row));
  if (tiles.length === 0) return <span className="ns-quiet">Not measured</span>;
  return (
    <TimedVitals tiles={tilesOfRow(tiles, 1)} snapshot={snapshot}>
      <SyncPendingBadge item={{ _offlineQueued: row.waitingReadings !== undefined }} label="Not sent yet" />
    </TimedVitals>
  );
}

export function AllergiesOfRow({ row }: { row: NurseRow }) {
  const listed = row.allergies ?? undefined;
  // With their reactions the gravest stands first; some lists hold no more than names.
  const entries = listOf(listed).filter(isRecord);
  return <AllergyTags of={allergyState({ listed, ...(entries.length > 0 && { entries }) })} />;
}

const ICONS: Record<WorkKind, typeof IconPill> = {
  medicines: IconPill,
  vitals: IconHeartbeat,
  care: IconClipboardCheck,
};

interface DueProps {
  work: PatientWork;
  /** Doses that were recorded here, and that the board does not know of. */
  waiting?: number;
  /** False for patients of other nurses: their doses are not on this nurse's board. Undefined where nobody knows. */
  isHers: boolean | undefined;
  /** Her doses are on their way. */
  isLoading: boolean;
  onDo: (work: Work) => void;
}

const WorkName = ({ what }: Work) => (
  <span className="ns-task" title={what}>
    {what}
  </span>
);

/** What is due, as the button that does it. */
export function DueOfRow({ work: { due, more }, waiting = 0, isHers, isLoading, onDo }: DueProps) {
  if (!due && isLoading) return <span className="ns-quiet ns-none">…</span>;
  if (!due && isHers === undefined) return <span className="ns-asked ns-none">Doses not known</span>;
  if (!due) return <span className="ns-quiet ns-none">{isHers ? 'Nothing due' : 'Not in your beds'}</span>;
  const Icon = ICONS[due.kind];
  return (
    <UnstyledButton
      className="ns-do"
      data-late={due.isLate || due.isAtOnce || undefined}
      onClick={event => {
        // The row around it opens the patient.
        event.stopPropagation();
        onDo(due);
      }}
    >
      <span className="ns-kind">
        <Icon size={18} aria-hidden />
        {/* Behind the time it would take a line of its own, and make the row higher as the tasks come. */}
        {more > 0 && <small title={`${more} more due`}>+{more}</small>}
      </span>
      <span>
        <strong>
          {/* Which medicines can't wait is read to its end. */}
          {due.isAtOnce ? (
            <>
              <Tag color="critical">STAT</Tag> {due.what}
            </>
          ) : (
            <WorkName {...due} />
          )}
        </strong>
        <small>{workTimeText(due)}</small>
        {waiting > 0 && due.kind === 'medicines' && (
          <small>{counted(waiting, 'dose')} recorded here, not sent yet</small>
        )}
      </span>
    </UnstyledButton>
  );
}

export function NextOfRow({ row, work: { next } }: { row: NurseRow; work: PatientWork }) {
  if (next)
    return (
      <TwoLines under={<span data-late={next.isLate || undefined}>{workTimeText(next)}</span>}>
        <WorkName {...next} />
      </TwoLines>
    );
  if (row.nextAction || row.pendingItems.length > 0)
    return <TwoLines under={row.pendingItems.join(', ')}>{row.nextAction || 'Waits for results'}</TwoLines>;
  return <span className="ns-quiet">—</span>;
}
