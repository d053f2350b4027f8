/*
 * Shows one imaging request and decides which face its report has: a signed text, a form to write
 * it, or a note that there is none. Uploading pictures, publishing and amending all write through
 * a service, and each answer is merged over the request and kept in `own`, so the panel shows its
 * own writes without a reload. Publishing and amending share one path, which also tells the
 * caller; linking pictures changes only what this panel shows.
 */
import { Text } from '@mantine/core';
import { useState } from 'react';
import { getUserDisplayName } from '#core/display/names';
import { asText, idOf, recordOf } from '#core/kit/answers';
import { timeNow } from '#core/kit/dates';
import { getCurrentUser } from '#core/session/sessionStore';
import { useDraft } from '#ui/dialogs/useDraft';
import { type ImagingRequest, imagingRequestsService } from '../../services/imagingRequestsService';
import { pacsService } from '../../services/pacsService';
import { ReportForm } from './ReportForm';
import { amended, checkReport, EMPTY_REPORT, reportToSend } from './reportRules';
import { SignedReport } from './SignedReport';
import { StudyPictures } from './StudyPictures';

export interface ImagingReportPanelProps {
  request: ImagingRequest;
  /** Whether this person writes reports and files pictures; others read and look. */
  canReport?: boolean;
  /** Called with the request as it is after its report was published. */
  onUpdate?: (request: ImagingRequest) => void;
}

/**
 * Both are needed: findings without a `reportedAt` still count as unsigned, so the form stays open
 * to whoever may report.
 */
const isSigned = ({ findings, reportedAt }: ImagingRequest) => Boolean(findings && reportedAt);

/** One imaging request with its pictures and its report. */
export function ImagingReportPanel({ request, canReport = false, onUpdate }: ImagingReportPanelProps) {
  const [own, setOwn] = useState<ImagingRequest>();
  // What is shown follows the caller, until a write of this panel has brought something newer.
  const shown = own && idOf(own) === idOf(request) ? own : request;
  const id = idOf(shown);
  // Later spreads win: the answer overrides `known`, and `known` overrides what was shown. A field
  // missing from the answer therefore keeps its last value.
  const take = (answer: unknown, known: Partial<ImagingRequest> = {}): ImagingRequest => {
    const changed: ImagingRequest = { ...shown, ...known, ...recordOf<ImagingRequest>(answer) };
    setOwn(changed);
    return changed;
  };
  const publish = async (report: ReturnType<typeof reportToSend>) => {
    const changed = take(await imagingRequestsService.addReport(id, report));
    onUpdate?.(changed);
  };

  const draft = useDraft({
    first: EMPTY_REPORT,
    // `true` demands an impression, which agrees with the asterisk that ReportForm shows by
    // default.
    check: report => checkReport(report, true),
    save: report => publish(reportToSend(report)),
    done: 'Report published',
    failed: 'Failed to publish report.',
  });
  const file = async (picture: File) => {
    // The upload must come first, since its answer names the study to link. Without that name
    // nothing is linked.
    const study = asText((await pacsService.uploadDicom(picture))?.ParentStudy);
    if (!study) throw new Error('Upload succeeded but no study id was returned.');
    take(await imagingRequestsService.linkPacs(id, study), { orthancStudyId: study });
  };
  const amend = (addition: string, resultStatus: string) => {
    // `shown` still carries the earlier signature here, and `amended` writes it into the heading
    // before the answer replaces it.
    const author = getUserDisplayName(getCurrentUser() ?? {}, 'Radiology');
    return publish(amended(shown, addition, { author, at: timeNow(), resultStatus }));
  };

  return (
    <div className="im-report">
      <StudyPictures
        orthancStudyId={shown.orthancStudyId}
        studyInstanceUid={shown.studyInstanceUid}
        onFile={canReport ? file : undefined}
      />
      {isSigned(shown) ? (
        <SignedReport report={shown} onAmend={canReport ? amend : undefined} />
      ) : canReport ? (
        <ReportForm draft={draft} />
      ) : (
        <Text size="sm" c="dimmed">
          There is no report yet.
        </Text>
      )}
    </div>
  );
}
