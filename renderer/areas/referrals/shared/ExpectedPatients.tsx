/*
 * Shows the table of expected patients and, once a row is opened, its case as the receiving side
 * sees it. The parent owns the loaded list; a status change in the case calls the list's `reload`,
 * so the table can follow.
 */
import { useState } from 'react';
import type { StoredSessionUser } from '#core/session/sessionStore';
import type { LoadedState } from '#ui/data/useLoaded';
import { ExpectedRows } from '../inbox/ExpectingBoard';
import type { ExpectingReferral } from '../services/referral';
import { ReferralCaseDetail } from './referralDialogs';
import '../referrals.css';

interface ExpectedPatientsProps {
  from: LoadedState<ExpectingReferral[]>;
  user: StoredSessionUser;
}

/** Who is on the way here, for those who receive them. */
export function ExpectedPatients({ from, user }: ExpectedPatientsProps) {
  // Undefined means no case is open; setting it back unmounts the dialog.
  const [openId, setOpenId] = useState<string>();
  return (
    <div className="rf-wide-table">
      <ExpectedRows from={from} onOpen={setOpenId} />
      {openId && (
        <ReferralCaseDetail
          referralId={openId}
          user={user}
          side="receiver"
          onClose={() => setOpenId(undefined)}
          onStatusUpdated={from.reload}
        />
      )}
    </div>
  );
}
