import { asText } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';

/** What a radiologist writes about pictures. */
export interface ReportDraft {
  findings: string;
  impression: string;
  recommendations: string;
  /** Empty until somebody has chosen: nobody may take an unread picture for a normal one. */
  resultStatus: string;
  /** Under which number the pictures are found, where they came with this report. */
  studyInstanceUid: string;
}

interface Written {
  findings?: unknown;
  impression?: unknown;
  recommendations?: unknown;
  resultStatus?: unknown;
  reportedByName?: unknown;
  reportedAt?: unknown;
}

export const EMPTY_REPORT: ReportDraft = {
  findings: '',
  impression: '',
  recommendations: '',
  resultStatus: '',
  studyInstanceUid: '',
};

/** An examination for somebody else may go without an impression. */
export function checkReport(
  { findings, impression, resultStatus }: ReportDraft,
  needsImpression: boolean,
): Partial<Record<keyof ReportDraft, string>> {
  const both = 'Findings and Impression are required to sign the report.';
  return {
    ...(!findings.trim() && { findings: needsImpression ? both : 'Findings are required.' }),
    ...(needsImpression && findings.trim() && !impression.trim() && { impression: both }),
    ...(!resultStatus && { resultStatus: 'Say whether this is normal.' }),
  };
}

/** The report as it is sent: what is blank is left out. */
export function reportToSend({ findings, impression, recommendations, resultStatus }: ReportDraft) {
  return {
    findings: findings.trim(),
    ...(impression.trim() && { impression: impression.trim() }),
    ...(recommendations.trim() && { recommendations: recommendations.trim() }),
    resultStatus,
  };
}

/** Whether this very report is there: a changed impression is another one. Not every server tells all its parts. */
export const isSameReport = (there: Written, written: Written): boolean =>
  (['findings', 'impression', 'recommendations', 'resultStatus'] as const).every(
    part => there[part] === undefined || asText(there[part]).trim() === asText(written[part]).trim(),
  );

/** A signed report stays word for word; what is added stands under it, with who added it and when. */
export function amended(
  report: Written,
  addition: string,
  { author, at, resultStatus }: { author: string; at: Date; resultStatus: string },
) {
  const { findings, impression, recommendations } = report;
  const signer = asText(report.reportedByName);
  const signedAt = asText(report.reportedAt);
  // The server keeps only the last signature.
  const signed = signer && signedAt && ` (before: signed by ${signer}, ${formatDateTime(signedAt)})`;
  const head = `Amendment of ${formatDateTime(at)} by ${author}${signed}:`;
  const added = `\n\n${head}\n${addition.trim()}`;
  return {
    findings: `${asText(findings)}${added}`,
    // Many read the impression alone, and would go on trusting what the amendment takes back.
    ...(asText(impression) && { impression: `${asText(impression)}${added}` }),
    ...(asText(recommendations) && { recommendations: asText(recommendations) }),
    resultStatus,
  };
}
