/*
 * Shows the advice part of a case in one of three ways. Written advice is shown whatever the
 * request type was, together with an offered consultation if there is one. Without advice, a
 * request for advice gets a hint on how to answer, and any other referral gets nothing.
 */
import { formatDateTime } from '#core/kit/dates';
import type { Referral } from '../services/referral';
import { REFERRAL_ACTIONS } from '../shared/referralActions';
import { CaseSection } from './CaseSection';

/** Advice instead of a visit: what was given, or what is asked for. */
export function AdviceSection({ referral }: { referral: Referral }) {
  const { adviceText, adviceGivenAt, teleconsultAt, teleconsultLink, requestType } = referral;
  if (!adviceText && requestType !== 'advice') return null;
  if (!adviceText) {
    // The label comes from the list of actions, so the hint names the step just as its button
    // does.
    return (
      <CaseSection title="Advice requested">
        <p>
          The referring clinician asks for advice only — answer with "{REFERRAL_ACTIONS.give_advice?.label}",
          or accept the referral if the patient must come.
        </p>
      </CaseSection>
    );
  }
  return (
    <CaseSection title="Advice given" sub={adviceGivenAt && formatDateTime(adviceGivenAt)}>
      <div className="rf-text">{adviceText}</div>
      {(teleconsultAt || teleconsultLink) && (
        <p className="rf-hint">
          Consultation offered{teleconsultAt && ` on ${formatDateTime(teleconsultAt)}`}
          {teleconsultLink && ` · ${teleconsultLink}`}
        </p>
      )}
    </CaseSection>
  );
}
