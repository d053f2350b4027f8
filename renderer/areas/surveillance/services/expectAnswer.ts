import { expectRecord, isRecord } from '#core/kit/answers';

/**
 * Hands on an answer that says something, "there is none" included. Fails on one without any content, and where this device
 * has no copy: the figures made of those would read 0, as if nobody were ill.
 */
export function expectAnswer<T>(answer: T): T {
  const body = isRecord(answer) ? answer.data : answer;
  const isNone = body === null && isRecord(answer);
  const isAway = isRecord(answer) && answer._notCached;
  if (isAway || !(Array.isArray(body) || isNone)) expectRecord(answer);
  return answer;
}
