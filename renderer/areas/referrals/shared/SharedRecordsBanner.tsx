/*
 * Tells whoever looks at a referred patient's chart whether the referring facility's records can
 * be seen here, and offers to request them if not. `loadStanding` first looks at the data-sharing
 * requests and only then at the patient's referrals, reducing both to one of three states or null.
 * The banner picks its icon and words by that state, and the request dialog reloads the standing
 * once a request was made.
 */
import { Button } from '@mantine/core';
import { IconHourglass, IconLock, IconLockOpen } from '@tabler/icons-react';
import { useState } from 'react';
import { getFacilityId } from '#core/session/sessionStore';
import { useLoaded } from '#ui/data/useLoaded';
import { accessOf, dataSharingService } from '../services/dataSharingService';
import { receivingFacilityOf, referralsService } from '../services/referralsService';
import { RecordsRequestModal } from '../sharing/RecordsRequestModal';
import '../referrals.css';

interface SharedRecordsBannerProps {
  patientId: string;
  patientName?: string;
}

/**
 * "closed" means that another facility referred the patient here, but no shared or pending request
 * was found.
 */
interface Standing {
  state: 'shared' | 'pending' | 'closed';
  facilityId?: string;
  name: string;
}

const REFERRER = 'the referring facility';

/**
 * Whether the records of whoever referred the patient can be seen here; nothing where nobody did. An answer that fails
 * is none: "not shared" would be a guess.
 */
async function loadStanding(patientId: string, here: string, signal: AbortSignal): Promise<Standing | null> {
  const requests = await dataSharingService.getForPatient(patientId, signal);
  const { shared, pending } = accessOf(requests, here);
  // Access already granted outweighs a request still waiting, so a patient with both shows as
  // shared.
  const asked = shared ?? pending;
  if (asked) {
    const { sourceFacilityId: facilityId, sourceFacilityName } = asked;
    return { state: shared ? 'shared' : 'pending', facilityId, name: sourceFacilityName || REFERRER };
  }
  // The patient's own referrals: the newest hundred of a busy facility may not hold them.
  const referrals = await referralsService.getPatientReferrals(patientId, {}, signal);
  // Three conditions must hold: the referral came to this facility, its origin is known, and that
  // origin is another facility. Referrals within the facility are passed over, since there would
  // be nobody to ask for records. The first match in the order of the answer decides.
  const referral = referrals.find(
    each =>
      receivingFacilityOf(each) === here && each.referredFromFacility && each.referredFromFacility !== here,
  );
  if (!referral) return null;
  const name = referral.referredFromFacilityName || REFERRER;
  return { state: 'closed', facilityId: referral.referredFromFacility, name };
}

/**
 * Keyed by the states of `Standing`; a new state needs an icon here and words in the banner.
 */
const ICONS = { shared: IconLockOpen, pending: IconHourglass, closed: IconLock };

/** Above the chart of a patient who came by referral. */
export function SharedRecordsBanner({ patientId, patientName }: SharedRecordsBannerProps) {
  // An empty text stands for a session without a facility; the `when` condition below then holds
  // the load back.
  const here = getFacilityId() ?? '';
  const [isAsking, setIsAsking] = useState(false);
  const standing = useLoaded({
    choice: [patientId, here],
    when: patientId !== '' && here !== '',
    load: signal => loadStanding(patientId, here, signal),
    changes: ['data-sharing'],
  });
  // Not loaded yet, failed without data, and nobody referred all look the same: no banner. Past
  // this line a standing exists, so the dialog has a name to start from.
  if (!standing.data) return null;
  const { state, facilityId, name } = standing.data;
  const Icon = ICONS[state];
  return (
    <div className="rf-banner" data-state={state} role="status">
      <Icon size={18} aria-hidden="true" />
      {state === 'shared' && (
        <span>
          Viewing records shared from <b>{name}</b>.
        </span>
      )}
      {state === 'pending' && (
        <span>
          Records request pending approval from <b>{name}</b>'s admin.
        </span>
      )}
      {state === 'closed' && (
        <>
          <span>
            This patient was referred from <b>{name}</b>. Their prior records are not shared — request access
            to view their history.
          </span>
          <Button size="xs" onClick={() => setIsAsking(true)}>
            Request Records
          </Button>
        </>
      )}
      <RecordsRequestModal
        isOpen={isAsking}
        onClose={() => setIsAsking(false)}
        patientId={patientId}
        patientName={patientName}
        defaultFacilityId={facilityId}
        defaultFacilityName={name}
        onRequested={standing.reload}
      />
    </div>
  );
}
