import { Group, Text } from '@mantine/core';
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { statusOf } from '#core/http/ApiError';
import { formatDay } from '#core/kit/dates';
import { code, flag, recordReader, text } from '#core/kit/records';
import { Tag } from '#ui/badges/Tag';
import { vocabulary } from '#ui/badges/vocabulary';
import { InTurn } from '#ui/data/InTurn';
import type { LoadedState } from '#ui/data/useLoaded';
import { useSpecialtyLoad } from './useSpecialtyLoad';

const HIV_STATUSES = vocabulary({
  positive: ['HIV positive', 'urgent'],
  negative: ['HIV negative', 'neutral'],
  indeterminate: ['HIV test indeterminate', 'warning'],
  not_tested: ['Not tested for HIV', 'warning'],
  unknown: ['HIV status not known', 'warning'],
});

const hivStatusOf = recordReader('status', {
  status: code('status'),
  testDate: text('testDate'),
  onArt: flag('onArt'),
  inPmtct: flag('inPmtct'),
  note: text('note'),
});

interface MaternalHivStatusFlagProps {
  departmentId: string;
  enrolmentId: string;
}

/** What matters for mother and child; who may not see it sees nothing, not even that there is something. */
export function MaternalHivStatusFlag({ departmentId, enrolmentId }: MaternalHivStatusFlagProps) {
  const status = useSpecialtyLoad(
    async signal =>
      hivStatusOf(
        await departmentWorkspaceService.maternityHivStatus(departmentId, enrolmentId, undefined, signal),
      ),
    [departmentId, enrolmentId],
  );
  // The pregnancy below waits for it: it would be pushed down.
  return <InTurn ready={!status.loading}>{() => <HivStatus from={status} />}</InTurn>;
}

function HivStatus({ from: { data, error } }: { from: LoadedState<ReturnType<typeof hivStatusOf>> }) {
  if (error && statusOf(error) === 403) return null;
  if (error && !data) return <Text size="sm">HIV status could not be loaded — try again.</Text>;
  if (!data) return null;
  const { status: code, testDate, onArt, inPmtct, note } = data;
  return (
    <Group gap={6} role="group" aria-label="HIV status">
      <HIV_STATUSES.Badge of={code} />
      {testDate && <Text size="sm">tested {formatDay(testDate)}</Text>}
      {code === 'positive' && (
        <>
          <Tag color={onArt ? 'good' : 'urgent'}>{onArt ? 'On ART' : 'Not on ART'}</Tag>
          <Tag color={inPmtct ? 'good' : 'warning'}>
            {inPmtct ? 'In PMTCT' : 'Not in PMTCT: refer to HIV Care'}
          </Tag>
        </>
      )}
      {note && <Text size="sm">{note}</Text>}
    </Group>
  );
}
