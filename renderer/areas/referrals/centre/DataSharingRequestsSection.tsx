import { Checkbox, Select, Stack, Text, Textarea } from '@mantine/core';
import { useMemo, useState } from 'react';
import { isAdminUser } from '#core/access/accessControl';
import { asText, idOf } from '#core/kit/answers';
import { getCurrentUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { PageCard } from '#ui/page/PageCard';
import { badgeColumn, dayColumn, patientColumn } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import { type DataSharingRequest, dataSharingService, givesAccess } from '../services/dataSharingService';
import { dotted } from '../shared/joinedText';
import {
  approvalScope,
  narrowingPresetOptions,
  scopeHasBodyMaps,
  sharingDecisionLabel,
} from '../sharing/recordAccess';
import { SHARING_STATUSES } from '../vocabulary';
import { type DecisionMode, decisionLabel, decisionOf, decisionsFor } from './sharingDecisions';

function askedFor({ myRole, status, requestedScope }: DataSharingRequest): string {
  if (myRole === 'via' || status !== 'requested' || !requestedScope?.preset) return '';
  return `Asked for: ${requestedScope.preset}${scopeHasBodyMaps(requestedScope) ? ' + body maps' : ''}`;
}

const columns: Column<DataSharingRequest>[] = [
  patientColumn(row => ({
    patientName: row.patientName || asText(row.patientId).slice(0, 8) || '--',
    mrn: row.patientMrn,
  })),
  {
    id: 'requester',
    title: 'Requesting facility',
    value: row => row.requestingFacilityName,
    cell: row => (
      <span className="rf-cell">
        {row.requestingFacilityName || asText(row.requestingFacilityId).slice(0, 8)}
        <small>
          {dotted(
            row.requestedByName &&
              `by ${row.requestedByName}${row.requesterRole ? ` (${row.requesterRole})` : ''}`,
            row.assignedClinicianName ? `for ${row.assignedClinicianName}` : 'facility-wide',
          )}
        </small>
      </span>
    ),
  },
  {
    id: 'reason',
    title: 'Reason',
    sortable: false,
    cell: row => (
      <span className="rf-cell">
        <span>
          {row.isEmergency && <Tag color="critical">EMERGENCY</Tag>} {row.reason || '—'}
        </span>
        <small>{dotted(sharingDecisionLabel(row), askedFor(row))}</small>
        {row.viaNote && <small>Referrer: “{row.viaNote}”</small>}
      </span>
    ),
  },
  dayColumn('requested', 'Requested', row => row.requestedAt ?? row.createdAt),
  dayColumn('expires', 'Expires', row => (givesAccess(row) ? row.expiresAt : undefined)),
  badgeColumn('status', 'Status', row => row.status, SHARING_STATUSES),
];

/** Somebody waits for an answer to these; the others only can be revoked. */
const waitingFirst = (requests: readonly DataSharingRequest[]) =>
  requests.toSorted((a, b) => Number(b.status === 'requested') - Number(a.status === 'requested'));

/** What other facilities ask of this one's records, or ask it to pass on. */
export function DataSharingRequestsSection() {
  const requests = useLoaded({
    load: async signal => waitingFirst(await dataSharingService.getIncoming({}, signal)),
    changes: ['data-sharing'],
  });
  const [deciding, decide] = useState<{ mode: DecisionMode; request: DataSharingRequest }>();
  const mayDecide = isAdminUser(getCurrentUser());
  const steps = useMemo(() => {
    const step = (mode: DecisionMode, request: DataSharingRequest) => ({
      label: decisionLabel(mode, request),
      onClick: () => decide({ mode, request }),
    });
    return {
      next: (request: DataSharingRequest) => {
        const [first] = decisionsFor(request);
        return first && step(first, request);
      },
      others: (request: DataSharingRequest) =>
        decisionsFor(request)
          .slice(1)
          .map(mode => step(mode, request)),
    };
  }, []);
  return (
    <PageCard title="Requests for patients’ records" count={requests.data?.length} flush>
      {!mayDecide && (
        <Text size="sm" c="gray.7" px="md" py="xs">
          An Admin of your facility decides about these.
        </Text>
      )}
      <Loaded from={requests} failed="The records requests could not be loaded.">
        {rows => (
          <DataTable
            label="Records requests"
            rows={rows}
            columns={columns}
            people
            pageSize={20}
            first={row => row.status === 'emergency'}
            next={mayDecide ? steps.next : undefined}
            actions={mayDecide ? steps.others : undefined}
            empty="Nobody has asked for records of this facility."
          />
        )}
      </Loaded>
      {deciding && (
        <DecisionDialog
          key={`${deciding.mode} ${idOf(deciding.request)}`}
          {...deciding}
          onClose={() => decide(undefined)}
          onDecided={requests.reload}
        />
      )}
    </PageCard>
  );
}

interface DecisionDialogProps {
  mode: DecisionMode;
  request: DataSharingRequest;
  onClose: () => void;
  onDecided: () => void;
}

function DecisionDialog({ mode, request, onClose, onDecided }: DecisionDialogProps) {
  const { title, help, button, done, danger } = decisionOf(mode, request);
  const id = idOf(request);
  const { requestedScope } = request;
  const hasBodyMaps = scopeHasBodyMaps(requestedScope);
  const draft = useDraft({
    first: { note: '', preset: '', bodyMaps: hasBodyMaps },
    save: ({ note, preset, bodyMaps }) => {
      const text = note.trim();
      if (mode === 'approve') {
        const scope = approvalScope(requestedScope, preset, bodyMaps);
        return dataSharingService.approve(id, scope ? { scope } : {});
      }
      if (mode === 'relay' || mode === 'reshare') return dataSharingService[mode](id, text);
      return dataSharingService[mode](id, text ? { reason: text } : {});
    },
    done,
    failed: mode === 'approve' ? 'Failed to approve the request.' : 'Action failed.',
    onDone: () => {
      onClose();
      onDecided();
    },
  });
  return (
    <FormDialog
      title={title}
      sub={dotted(request.patientName, request.patientMrn)}
      size={520}
      draft={draft}
      submit={button}
      danger={danger}
      onClose={onClose}
    >
      <Stack gap="md" mb="md">
        <Text size="sm">{help}</Text>
        {mode === 'approve' ? (
          <>
            <Select
              label="Share"
              allowDeselect={false}
              data={narrowingPresetOptions(requestedScope?.preset)}
              {...draft.field('preset')}
            />
            {hasBodyMaps && <Checkbox label="Body maps too" {...draft.tick('bodyMaps')} />}
          </>
        ) : (
          <Textarea label="Note" autosize minRows={2} maxRows={6} {...draft.field('note')} />
        )}
      </Stack>
    </FormDialog>
  );
}
