/*
 * Shows the registration form and, for those who may decide about doubtful cases, a second tab
 * with the review queue. The queue is loaded here and not in the tab, because its result also
 * settles whether the tab exists, supplies its count, and is what the form reloads after a
 * registration.
 */
import { useState } from 'react';
import { usePermissions } from '#core/access/accessControl';
import { statusOf } from '#core/http/ApiError';
import { normalizeUserRoles } from '#core/kit/roles';
import { useLoaded } from '#ui/data/useLoaded';
import { PageCard } from '#ui/page/PageCard';
import { Toolbar } from '#ui/page/Toolbar';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { ScreenProps } from '#ui/shell/screen';
import { patientIndexService } from '../services/patientIndexService';
import { DedupReview } from './DedupReview';
import { RegisterWalkIn } from './RegisterWalkIn';

/** One patient, one record: whoever walks in is looked for first, and doubtful cases are decided by a person. */
export function PatientRegistrySection({ user }: Pick<ScreenProps, 'user'>) {
  const [tab, setTab] = useState<'register' | 'review'>('register');
  const { isSuperAdmin } = usePermissions();
  const hasRole = isSuperAdmin || normalizeUserRoles(user).includes('admin');
  // Without the role nothing is requested. With it, the answer doubles as the check of the right:
  // a 403 takes the tab away, while other errors leave it standing so that DedupReview can show
  // them.
  const tasks = useLoaded({
    when: hasRole,
    load: signal => patientIndexService.listDedupReview(signal),
    changes: ['mpi-review', 'patients'],
  });
  // A role alone does not always give the right.
  const isReviewer = hasRole && statusOf(tasks.error) !== 403;
  // Stays undefined until the queue has loaded, so an unknown number is not shown as 0.
  const waiting = tasks.data?.filter(({ status }) => status === 'pending').length;
  return (
    <PageCard flush>
      {isReviewer && (
        <Toolbar>
          <ViewTabs
            label="Patient registry"
            value={tab}
            onChange={setTab}
            options={[
              { value: 'register', label: 'Register Walk-in' },
              { value: 'review', label: 'Dedup Review', count: waiting, color: 'warning' },
            ]}
          />
        </Toolbar>
      )}
      <div style={{ padding: 16 }}>
        {tab === 'review' && isReviewer ? (
          <DedupReview tasks={tasks} />
        ) : (
          <RegisterWalkIn reload={tasks} isReviewer={isReviewer} />
        )}
      </div>
    </PageCard>
  );
}
