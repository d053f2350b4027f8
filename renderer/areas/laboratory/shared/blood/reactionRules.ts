/*
 * Picks the transfusion reactions out of the blood issue records: a record counts once its
 * reaction note has more than blanks.
 */
import { asText } from '#core/kit/answers';
import { parseMoment, timeNow } from '#core/kit/dates';
import type { BloodIssueRecord } from '../../services/bloodBankService';

const RECENT_MS = 14 * 86_400_000;

/**
 * Falls back from the reaction to the start of the transfusion and then to the issue; without a
 * readable time it gives 0.
 */
const happenedAt = ({ adverseReactionAt, transfusionStartedAt, issuedAt }: BloodIssueRecord): number =>
  parseMoment(asText(adverseReactionAt) || asText(transfusionStartedAt) || asText(issuedAt))?.getTime() ?? 0;

/** The reactions of one patient, or without one all of the last two weeks; the newest first. */
export function reactionsIn(
  records: readonly BloodIssueRecord[],
  patientId?: string,
  now = timeNow().getTime(),
): BloodIssueRecord[] {
  // A reaction without a time is given the age 0 and so stays in the recent list rather than
  // vanishing, but sorts last. One exactly 14 days old is out.
  return records
    .filter(({ adverseReactionNotes }) => asText(adverseReactionNotes).trim() !== '')
    .filter(record =>
      patientId
        ? record.transfusionRequest?.patientId === patientId
        : now - (happenedAt(record) || now) < RECENT_MS,
    )
    .toSorted((a, b) => happenedAt(b) - happenedAt(a));
}
