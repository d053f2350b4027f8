/*
 * Divides the written record of an operation into tabs and shows one section at a time. The
 * booking's status and outcome, together with the right to manage, decide which tabs exist, so the
 * list can change while the component is open. The chosen tab is kept as a wish and checked
 * against that list on each render.
 */
import { type ReactNode, useState } from 'react';
import type { LoadedState } from '#ui/data/useLoaded';
import { mayLeave } from '#ui/dialogs/unsaved';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ViewTabs } from '#ui/page/ViewTabs';
import type { TheatreBooking } from '../services/theatreBooking';
import type { SurgicalCount } from '../services/theatreRecords';
import { AnaesthesiaRecordSection } from './AnaesthesiaRecordSection';
import { type RecordTab, recordTabs } from './clinicalRecords';
import { ImplantsSpecimensSection } from './ImplantsSpecimensSection';
import { OperationPhotosSection } from './OperationPhotosSection';
import { OperativeNotesSection } from './OperativeNotesSection';
import { PostOpOrdersSection } from './PostOpOrdersSection';
import { RecoverySection } from './RecoverySection';
import { SurgicalCountsSection } from './SurgicalCountsSection';
import { TheatreChargeSection } from './TheatreChargeSection';

interface ClinicalRecordsTabsProps {
  booking: TheatreBooking;
  canManage: boolean;
  counts: LoadedState<SurgicalCount[]>;
}

/** All that is written down of an operation once it has begun. */
export function ClinicalRecordsTabs({ booking, canManage, counts }: ClinicalRecordsTabsProps) {
  const tabs = recordTabs(booking.status, canManage, booking.outcome);
  const [chosen, setChosen] = useState<RecordTab>('anaesthesia');
  // If the chosen tab is not on offer, the first one is shown instead. The choice itself is not
  // overwritten, so it applies again once its tab is there.
  const shown = tabs.find(tab => tab.value === chosen) ?? tabs[0];
  if (!shown)
    return (
      <EmptyState
        type="documents"
        size="small"
        title="Nothing written down yet"
        description="Anaesthesia, counts and notes begin with the operation."
      />
    );
  const own = { bookingId: booking._id, canManage };
  // Functions, so that only the section on show is created. The Record type makes the compiler
  // refuse a tab that has no section.
  const parts: Record<RecordTab, () => ReactNode> = {
    anaesthesia: () => <AnaesthesiaRecordSection {...own} booking={booking} />,
    counts: () => <SurgicalCountsSection {...own} counts={counts} />,
    operativeNote: () => <OperativeNotesSection {...own} booking={booking} />,
    postOpOrders: () => <PostOpOrdersSection {...own} booking={booking} />,
    implantsSpecimens: () => <ImplantsSpecimensSection {...own} booking={booking} />,
    photos: () => <OperationPhotosSection {...own} />,
    recovery: () => <RecoverySection {...own} booking={booking} />,
    charge: () => <TheatreChargeSection {...own} />,
  };
  return (
    <div className="tbd-records">
      <ViewTabs
        label="Clinical records"
        value={shown.value}
        onChange={async next => {
          // Changing the tab unmounts the section along with anything typed into it, so the change
          // waits until mayLeave agrees.
          if (await mayLeave()) setChosen(next);
        }}
        options={tabs}
      />
      {parts[shown.value]()}
    </div>
  );
}
