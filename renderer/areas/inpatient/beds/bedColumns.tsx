/*
 * Builds the three columns of a bed table: the bed with its type and equipment, its state, and the
 * patient in it. Each column gives a plain `value` beside the `cell` that is drawn, and whether a
 * bed is held decides what the state and patient cells show. The caller hands in `sinceOf`, which
 * is asked only when a held bed has no `admittedAt` of its own.
 */
import { inWords } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PatientCell } from '#ui/people/PatientCell';
import type { Column } from '#ui/table/tableRules';
import type { Bed } from '../services/bedManagementService';
import { bedLabel, bedToneOf, dangersIn, equipmentOf, isHeld, stayLength } from '../shared/bedFacts';
import { bedStatusLabel, bedTone, patientCondition } from '../vocabulary';
import { CriticalFinding } from './BedTile';

/**
 * An occupied bed reads here as its status, not as `bedLabel` would have it, since that gives the
 * patient's name, which has its own column.
 */
const stateOf = (bed: Bed) => (bed.status === 'reserved' ? bedLabel(bed) : bedStatusLabel(bed.status));

/** Of what was found since, whoever judged the patient did not know. */
const isWorrying = (bed: Bed) =>
  isHeld(bed) && dangersIn(bed).length === 0 && ['critical', 'warning'].includes(bedToneOf(bed));

/** `sinceOf` tells since when somebody lies there, where the bed itself does not. */
export const bedColumnsWith = (sinceOf: (bed: Bed) => string | undefined): Column<Bed>[] => [
  {
    id: 'number',
    title: 'Bed',
    value: bed => bed.bedNumber,
    cell: bed => (
      <>
        <span data-bed-id={bed.id}>{bed.bedNumber}</span>
        <span className="bw-detail bw-own-line">
          {[inWords(bed.bedType), ...equipmentOf(bed)].join(' · ')}
        </span>
      </>
    ),
  },
  {
    id: 'state',
    title: 'State',
    value: stateOf,
    // A held bed keeps the `info` colour whatever its tone; what is worrying about the patient
    // stands beside it, as the condition badge or the finding.
    cell: bed => (
      <>
        <Tag color={isHeld(bed) ? 'info' : bedTone.color(bedToneOf(bed))}>{stateOf(bed)}</Tag>{' '}
        {isWorrying(bed) && <patientCondition.Badge of={bed.patientCondition} />}{' '}
        <SyncPendingBadge item={bed} showText={false} />
        {isHeld(bed) && <CriticalFinding bed={bed} />}
      </>
    ),
  },
  {
    id: 'patient',
    title: 'Patient',
    // With `||` an empty name also becomes 'Unknown Patient'. A bed that is not held gives a dash
    // even if it still carries a name.
    value: bed => (isHeld(bed) ? bed.patientName || 'Unknown Patient' : '—'),
    cell: bed =>
      isHeld(bed) ? (
        <PatientCell
          patient={{ ...bed.patient, name: bed.patientName || 'Unknown Patient' }}
          mark={<span className="bw-detail bw-stay">{stayLength(bed.admittedAt || sinceOf(bed))}</span>}
        />
      ) : (
        '—'
      ),
  },
];
