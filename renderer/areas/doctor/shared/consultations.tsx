import { SkeletonRows } from '#ui/data/SkeletonRows';
import { lazyDialog } from '#ui/dialogs/lazyDialog';
import { Awaited, screen } from '#ui/shell/screen';
import type { PatientConsultationListProps } from '../consultations/PatientConsultationList';

export { ConsultationStatus, ConsultationUrgency } from '../consultations/consultationBadges';

/** Asks another department for its opinion on a patient. */
export const DepartmentConsultationRequestModal = lazyDialog(() =>
  import('../consultations/DepartmentConsultationRequestModal').then(
    module => module.DepartmentConsultationRequestModal,
  ),
);
/** One request with what the department answered and the forms that it needs. */
export const ConsultationDetail = lazyDialog(() =>
  import('../consultations/ConsultationDetail').then(module => module.ConsultationDetail),
);

const List = screen(() =>
  import('../consultations/PatientConsultationList').then(module => module.PatientConsultationList),
);

/** The requests for one patient: `<PatientConsultationList patientId={id} onViewDetail={open} />`. */
export const PatientConsultationList = (props: PatientConsultationListProps) => (
  <Awaited fallback={<SkeletonRows />}>
    <List {...props} />
  </Awaited>
);
