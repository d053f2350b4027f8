import { Tag } from '#ui/badges/Tag';
import { SyncPendingBadge } from '#ui/messaging/SyncPendingBadge';
import { PatientCell } from '#ui/people/PatientCell';
import type { Column } from '#ui/table/tableRules';
import type { Bed } from '../services/bedManagementService';
import { bedLabel, bedToneOf, equipmentOf, inWords, isHeld, stayLength } from '../shared/bedFacts';
import { bedStatusLabel, bedTone } from '../vocabulary';

const stateOf = (bed: Bed) => (bed.status === 'reserved' ? bedLabel(bed) : bedStatusLabel(bed.status));

export const bedColumns: Column<Bed>[] = [
  { id: 'number', title: 'Bed', value: bed => bed.bedNumber },
  {
    id: 'state',
    title: 'State',
    value: stateOf,
    cell: bed => (
      <>
        <Tag color={bedTone.color(bedToneOf(bed))}>{stateOf(bed)}</Tag>{' '}
        <SyncPendingBadge item={bed} showText={false} />
      </>
    ),
  },
  {
    id: 'patient',
    title: 'Patient',
    value: bed => (isHeld(bed) ? bed.patientName || 'Unknown Patient' : '—'),
    cell: bed =>
      isHeld(bed) ? (
        <PatientCell
          patient={{ ...bed.patient, name: bed.patientName || 'Unknown Patient' }}
          mark={<span className="bw-detail">{stayLength(bed.admittedAt)}</span>}
        />
      ) : (
        '—'
      ),
  },
  { id: 'type', title: 'Type', value: bed => inWords(bed.bedType) },
  {
    id: 'equipment',
    title: 'Equipment',
    value: bed => equipmentOf(bed).join(', '),
    cell: bed => {
      const equipment = equipmentOf(bed);
      return equipment.length > 0 ? equipment.map(each => <Tag key={each}>{each}</Tag>) : '—';
    },
  },
];
