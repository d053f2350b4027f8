/*
 * Lists the blood requests of one patient, newest first, and lets a pending or ready one be
 * cancelled with a reason. The tab loads and filters the requests and hands each to a card; a
 * card's cancel button only marks its request, and the dialog that then opens does the cancelling
 * and is given the list to reload. Read-only use leaves out the cancel handler, and with it the
 * button.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { bloodBankService, type TransfusionRequest } from '#areas/laboratory/services/bloodBankService';
import {
  fromBloodComponentCode,
  fromBloodGroupCode,
  TRANSFUSION_REQUEST_STATUSES,
} from '#areas/laboratory/vocabulary';
import { counted } from '#core/display/counts';
import { asText, firstOf, idOf, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { ReasonDialog } from '#ui/dialogs/ReasonDialog';
import { PageCard } from '#ui/page/PageCard';
import { SteadyList } from '#ui/table/SteadyList';
import { idsOf } from '../../services/patientReads';
import { newestFirst } from '../../services/recordDates';
import { keyOf } from '../../shared/cards/cardVocabulary';
import { PriorityTag, VisitCard } from '../../shared/cards/VisitCard';
import { PatientView } from '../../shared/patientParts';
import { isOfPatient } from '../../shared/record/ownRecords';

/**
 * Compared with the status as the request carries it; in any other state the card offers no cancel
 * button.
 */
const CANCELLABLE = ['pending', 'ready'];

/**
 * Names a request by group, component and units, in the card's title and again in the cancel
 * dialog, so both read the same. Parts that are missing are dropped before joining: a request with
 * only a component has no stray space in front.
 */
const bloodName = (request: TransfusionRequest): string => {
  const blood = [
    fromBloodGroupCode(asText(firstOf(request.bloodGroupRequired, request.bloodGroup))),
    fromBloodComponentCode(asText(firstOf(request.componentRequired, request.component))),
  ];
  // Without a number of units, or with 0, the dash and the count are left out altogether.
  const units = request.unitsRequested;
  return blood.filter(Boolean).join(' ') + (units ? ` — ${counted(units, 'unit')}` : '');
};

interface BloodRequestCardProps {
  request: TransfusionRequest;
  /** Left out where nothing may be changed. */
  onCancel?: () => void;
}

export function BloodRequestCard({ request, onCancel }: BloodRequestCardProps) {
  // A request without a status is treated as pending for the badge. If the key is not in the
  // vocabulary, the badge gets the raw status instead.
  const status = keyOf(request.status) || 'pending';
  // Needs both a handler from the caller and a status that can still be cancelled; either one
  // missing hides the button.
  const mayCancel = onCancel && CANCELLABLE.includes(asText(request.status));
  return (
    <VisitCard
      item={request}
      date={formatDay(request.createdAt, 'numeric', '--')}
      chip={
        <TRANSFUSION_REQUEST_STATUSES.Badge
          of={TRANSFUSION_REQUEST_STATUSES.has(status) ? status : request.status}
        />
      }
      title={bloodName(request)}
      foot={
        mayCancel && (
          <Button variant="default" color="critical" size="compact-xs" onClick={onCancel}>
            Cancel Request
          </Button>
        )
      }
    >
      <PriorityTag
        of={request.urgency}
        status={request.status}
        critical={['emergency', 'stat', 'critical']}
      />
      {request.indication && <p className="pc-line">{request.indication}</p>}
      {request.cancelReason && <p className="pc-line">Cancelled: {request.cancelReason}</p>}
    </VisitCard>
  );
}

interface BloodTabProps {
  patientId: string;
  patientName: string;
  readOnly?: boolean;
}

/** Blood that was asked for this patient. */
export function BloodTab({ patientId, patientName, readOnly }: BloodTabProps) {
  // Keeps the whole request, not just a flag: the dialog needs its name for the subtitle and its
  // id for the call. Undefined means that no dialog is open.
  const [cancelled, setCancelled] = useState<TransfusionRequest>();
  const requests = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: async signal => {
      // At most a hundred are asked for, and the count on the card is of those left after the
      // filter below, so it is no total of everything ever requested.
      const answer = await bloodBankService.getRequests({ patientId, limit: 100 }, signal);
      // What waits on this device is added to the answer, of whichever patient.
      const ids = await idsOf(patientId);
      // Only a definite true lets a request through. Anything less certain is dropped, so blood
      // asked for somebody else cannot appear in this chart.
      const own = listOf<TransfusionRequest>(answer, 'requests').filter(
        request => isOfPatient(request, ids) === true,
      );
      return newestFirst(own, request => request.createdAt);
    },
    changes: ['transfusionRequests'],
  });
  return (
    <>
      {patientId && <PatientView view="transfusionReactions" patientId={patientId} />}
      <PageCard title="Blood requests" count={requests.data?.length} flush>
        <Loaded from={requests} failed="The blood requests could not be loaded." empty="No blood requests">
          {rows => (
            <SteadyList as="div" className="pc-list">
              {rows.map(request => (
                <BloodRequestCard
                  key={idOf(request)}
                  request={request}
                  onCancel={readOnly ? undefined : () => setCancelled(request)}
                />
              ))}
            </SteadyList>
          )}
        </Loaded>
        {cancelled && (
          <ReasonDialog
            title="Cancel this blood request?"
            sub={`${patientName} · ${bloodName(cancelled)}`}
            confirmLabel="Cancel Request"
            danger
            onConfirm={reason => bloodBankService.cancelRequest(idOf(cancelled), reason)}
            done="Blood request cancelled"
            reload={requests}
            onClose={() => setCancelled(undefined)}
          />
        )}
      </PageCard>
    </>
  );
}
