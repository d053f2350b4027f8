/*
 * Shows an imaging request as a card in a patient's record. The status decides whether a report
 * exists, and that in turn sets the foot, the edge and the button's label; the result status then
 * adds a critical or abnormal warning. `hasImagingReport` and `imagingName` are exported so that
 * other views can judge and name a request alike.
 */
import type { ImagingRequest } from '#areas/laboratory/services/imagingRequestsService';
import { withSide } from '#areas/laboratory/services/studySide';
import { asText, firstOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import { inCapitals } from '#core/kit/words';
import { Tag } from '#ui/badges/Tag';
import { resultFlag } from '../results/resultTexts';
import { imagingColor, keyOf, withoutReport } from './cardVocabulary';
import { imagingAppointment } from './recordFacts';
import { PriorityTag, VisitCard } from './VisitCard';

const WITH_REPORT = ['reported', 'completed', 'dispatched', 'verified', 'signed', 'final', 'delivered'];

export const hasImagingReport = ({ status }: ImagingRequest): boolean => WITH_REPORT.includes(keyOf(status));

/**
 * The description wins; otherwise body part and modality are joined, so "Chest" and "CT_SCAN" give
 * "Chest CT SCAN" before the side is added.
 */
export const imagingName = ({ studyDescription, bodyPart, modality, laterality }: ImagingRequest): string =>
  withSide(
    studyDescription || [asText(bodyPart), asText(modality).replaceAll('_', ' ')].join(' ').trim(),
    laterality,
  ) || 'Imaging Study';

export function ImagingRequestCard(props: { request: ImagingRequest; onOpen: () => void }) {
  const { request, onOpen } = props;
  const isReady = hasImagingReport(request);
  // An appointment is shown just while the study is still ahead.
  const isAwaited = ['requested', 'scheduled'].includes(keyOf(request.status));
  const ready = keyOf(request.status) === 'dispatched' ? 'Report dispatched — available' : 'Report available';
  // A critical result counts only once there is a report, so the warning never points to one that
  // cannot be opened. `isAbnormal` needs no such check, as its badge sits in the ready branch.
  const isCritical = isReady && keyOf(request.resultStatus) === 'critical';
  const isAbnormal = keyOf(request.resultStatus) === 'abnormal';
  return (
    <VisitCard
      date={formatDay(firstOf(request.requestedAt, request.createdAt), 'numeric', '--')}
      item={request}
      chip={<Tag color={imagingColor(request.status)}>{inCapitals(request.status || 'requested')}</Tag>}
      edge={isCritical ? 'critical' : undefined}
      title={imagingName(request)}
      foot={
        isCritical ? (
          <span className="pc-warning">⚠ {ready} (critical)</span>
        ) : isReady ? (
          <>
            {ready} {isAbnormal && <resultFlag.Badge of="abnormal" />}
          </>
        ) : (
          withoutReport(request.status, 'Report not yet available')
        )
      }
      open={{ label: isReady ? 'View Report →' : 'View Details →', onClick: onOpen }}
    >
      {isAwaited && imagingAppointment(request) && (
        <p className="pc-line">Planned for {imagingAppointment(request)}</p>
      )}
      <PriorityTag of={request.priority} status={request.status} critical={['stat', 'emergency']} />
    </VisitCard>
  );
}
