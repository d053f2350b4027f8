/*
 * Shows what was requested for a patient outside the visit itself: imaging in one section,
 * referrals and consultations in the other. Each section loads its rows by patient id and keeps
 * what was opened in state, which mounts the matching detail view until closing clears it. The two
 * referral views get `referrals.reload`, so that a changed status or a new referral shows in the
 * list behind them. Consultation requests are loaded here only if the caller brings no content of
 * its own for that card.
 */
import { Button } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import {
  type ConsultationRequest,
  consultationRequestsService,
} from '#areas/doctor/services/consultationRequestsService';
import {
  type ImagingRequest,
  imagingRequestsService,
} from '#areas/laboratory/services/imagingRequestsService';
import { type Referral, referralsService } from '#areas/referrals/services/referralsService';
import { idOf, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { isLocalId } from '#core/offline/localIds';
import { getCurrentUser } from '#core/session/sessionStore';
import { Tag } from '#ui/badges/Tag';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { ImagingRequestCard, imagingName } from '../cards/ImagingRequestCard';
import { RecordDialog } from '../cards/RecordDialog';
import { ReferralCard } from '../cards/ReferralCard';
import { imagingFacts } from '../cards/recordFacts';
import { VisitCard } from '../cards/VisitCard';
import { PatientView } from '../patientParts';

/**
 * Rows are loaded by `patientId` alone. The name is only handed on to the dialogs and views, so a
 * changed name does not load anything again.
 */
interface OfPatient {
  patientId: string;
  patientName: string;
}

/** X-rays, scans and other pictures. */
export function ImagingSection({ patientId, patientName }: OfPatient) {
  // Holds the request as it was when clicked. If the list reloads while the dialog is open, the
  // dialog keeps showing this object until it is closed and opened again.
  const [open, setOpen] = useState<ImagingRequest>();
  const requests = useLoaded({
    choice: [patientId],
    // The service's answer is used as the rows directly, unlike the referrals and consultations
    // below, which pass through `listOf` first.
    load: signal => imagingRequestsService.getPatientRequests(patientId, signal),
    changes: ['imaging-requests'],
  });
  // Until there is data the count is undefined, not 0, so a list that is still loading is not
  // announced as empty.
  return (
    <PageCard title="Imaging" count={requests.data?.length} flush>
      <Loaded from={requests} failed="The imaging requests could not be loaded." empty="No imaging requests">
        {rows => (
          <div className="pc-list">
            {rows.map(request => (
              <ImagingRequestCard key={idOf(request)} request={request} onOpen={() => setOpen(request)} />
            ))}
          </div>
        )}
      </Loaded>
      {open && (
        <RecordDialog
          title={imagingName(open)}
          facts={imagingFacts(open)}
          sub={patientName}
          onClose={() => setOpen(undefined)}
        >
          <PatientView view="imagingReport" request={open} />
        </RecordDialog>
      )}
    </PageCard>
  );
}

/** Where else the patient was sent, and whose opinion was asked for. */
export function ReferralsSection({
  patientId,
  patientName,
  consultations: own,
  readOnly = false,
}: OfPatient & { consultations?: ReactNode; readOnly?: boolean }) {
  // Keeps the whole request, because the consultation view is given the object itself, with
  // `patientName` added to it.
  const [consultation, openConsultation] = useState<ConsultationRequest>();
  // Only the id is kept, because the referral view is given `referralId` and not the row from the
  // list.
  const [caseId, setCaseId] = useState<string>();
  const [isReferring, setIsReferring] = useState(false);
  // Read at each render. Without a user the referral view is not mounted, even if `caseId` is set,
  // because it needs one as a prop.
  const user = getCurrentUser();
  const referrals = useLoaded({
    choice: [patientId],
    // At most 50 are asked for, and the number in the card's title counts the rows that were
    // loaded.
    load: async signal =>
      listOf<Referral>(
        await referralsService.getPatientReferrals(patientId, { limit: 50 }, signal),
        'referrals',
      ),
    changes: ['referrals'],
  });
  // With `consultations` handed in, `when` is false and these requests are not asked for. The
  // caller's node then stands in the card, which also gives up `flush`.
  const consultations = useLoaded({
    choice: [patientId],
    when: !own,
    load: async signal =>
      listOf<ConsultationRequest>(await consultationRequestsService.getByPatient(patientId, {}, signal)),
    changes: ['consultation-requests'],
  });
  // The detail views stand beside the cards, not inside the rows, so one of each kind serves the
  // whole list. A referral whose id is still local gets no `onOpen`, as the view would have to
  // look it up by that id. `readOnly` takes away the button for a new referral and is passed on to
  // the consultation view.
  return (
    <>
      <PageCard
        title="Referrals"
        count={referrals.data?.length}
        flush
        tools={
          !readOnly && (
            <Button size="xs" variant="default" onClick={() => setIsReferring(true)}>
              New referral
            </Button>
          )
        }
      >
        <Loaded from={referrals} failed="The referrals could not be loaded." empty="No referrals">
          {rows => (
            <div className="pc-list">
              {rows.map(referral => (
                <ReferralCard
                  key={idOf(referral)}
                  referral={referral}
                  onOpen={isLocalId(idOf(referral)) ? undefined : () => setCaseId(idOf(referral))}
                />
              ))}
            </div>
          )}
        </Loaded>
      </PageCard>
      <PageCard title="Consultations" count={consultations.data?.length} flush={!own}>
        {own}
        <Loaded
          from={consultations}
          failed="The consultation requests could not be loaded."
          empty="No consultation requests"
        >
          {rows => (
            <div className="pc-list">
              {rows.map(request => (
                <VisitCard
                  key={idOf(request)}
                  date={formatDay(request.createdAt, 'numeric', '--')}
                  item={request}
                  chip={<Tag color="info">{inCapitals(request.status || 'pending')}</Tag>}
                  title={request.departmentName || 'Consultation'}
                  foot={request.requestingDoctorName && `Requested by: ${request.requestingDoctorName}`}
                  open={{
                    label: 'View Details →',
                    // Puts the request into state; the view at the end of the section appears
                    // because of that and clears it again on closing.
                    onClick: () => openConsultation(request),
                  }}
                >
                  <p className="pc-line">{request.provisionalDiagnosis}</p>
                </VisitCard>
              ))}
            </div>
          )}
        </Loaded>
      </PageCard>
      {consultation && (
        <PatientView
          view="consultation"
          consultation={{ ...consultation, patientName }}
          readOnly={readOnly}
          onClose={() => openConsultation(undefined)}
        />
      )}
      {caseId && user && (
        <PatientView
          view="referral"
          referralId={caseId}
          user={user}
          onClose={() => setCaseId(undefined)}
          onStatusUpdated={referrals.reload}
        />
      )}
      {isReferring && (
        <PatientView
          view="newReferral"
          patient={{ id: patientId, name: patientName }}
          onClose={() => setIsReferring(false)}
          onReferralCreated={referrals.reload}
        />
      )}
    </>
  );
}
