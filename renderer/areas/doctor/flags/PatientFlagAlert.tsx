/*
 * Puts a modal alert for one flagged patient above the page and hands the doctor's answer to the
 * parent. It keeps no state of its own: the parent chooses the flag, its position among the
 * others, and whether an answer is under way or has failed. Missing details are left out or
 * replaced by a neutral text, so an incomplete flag can still be answered. The patient's present
 * place is looked up separately, and only when the flag has a patient id.
 */
import { Button, FocusTrap, Portal, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { useId, useMemo } from 'react';
import { formatPagerPosition, formatTimeAgo, type PatientFlag } from '#areas/nursing/services/patientFlags';
import { usePresentVisit } from '#areas/patients/shared/usePresentVisit';
import { momentText } from '#core/kit/dates';
import { kept } from '#ui/page/Rows';
import { PersonAvatar } from '#ui/people/PersonAvatar';
import './patient-flag.css';

interface PatientFlagAlertProps {
  /**
   * Without a flag nothing is rendered, so the parent can keep the component mounted.
   */
  flag?: PatientFlag;
  index?: number;
  total?: number;
  onOpenPatient: (flag: PatientFlag) => void;
  onReviewed: (flag: PatientFlag) => void;
  onLater: (flag: PatientFlag) => void;
  /**
   * Disables all the answer buttons, so that a second answer cannot be given while one is being
   * sent.
   */
  busy?: boolean;
  /** A press now was meant for what stood here before. */
  justCame?: boolean;
  /** Why the last answer did not reach the server. */
  error?: string;
}

/**
 * A lone dash stands for a missing value and becomes an empty string, as null does, so that the
 * filter on the joined line drops it.
 */
const known = (text: string | null) => (text && text !== '—' ? text : '');

/**
 * An empty result from formatTimeAgo is passed on as it is, so no bare brackets appear and the
 * sender's line drops the part.
 */
const whenOf = ({ flaggedAt }: PatientFlag) => {
  const ago = formatTimeAgo(flaggedAt);
  return ago && `${ago} (${momentText(flaggedAt)})`;
};

/** Where they lie now: whoever is called at night has to find them. */
function PlaceOf({ patientId }: { patientId: string }) {
  // Keeps the same object while the id is the same; a new one at each render would look like a
  // change to whatever compares by identity.
  const row = useMemo(() => ({ _id: patientId }), [patientId]);
  const visit = usePresentVisit(patientId, row);
  // Each part brings its own separator, so a missing one leaves no gap: ward "B" and bed "4" give
  // " · B · 4", the bed alone " · 4".
  return kept([visit?.ward, visit?.bed].flatMap(part => (part ? ` · ${part}` : [])).join(''));
}

/** A nurse asks for a doctor: it stands above everything until somebody has answered. */
export function PatientFlagAlert(props: PatientFlagAlertProps) {
  const {
    flag,
    index = 0,
    total = 1,
    onOpenPatient,
    onReviewed,
    onLater,
    busy = false,
    justCame,
    error,
  } = props;
  // Must stay above the early return, as hooks have to run in the same order at every render, with
  // or without a flag.
  const id = useId();
  if (!flag) return null;
  const sender = flag.flaggedByName || 'A colleague';
  const position = formatPagerPosition(index, total);
  // With number "MRN004512" and type "IPD" this reads "MRN004512 · IPD"; if one is unknown, the
  // other stands without a separator.
  const about = [known(flag.patientMrn), known(flag.encounterType)].filter(Boolean).join(' · ');
  // Builds the shared props of the three answer buttons. For justCame the button is only marked as
  // disabled and its click ignored: a truly disabled button could not hold the focus that the
  // dialog gives it.
  const press = (answer: (flag: PatientFlag) => void) => ({
    disabled: busy,
    'aria-disabled': justCame || undefined,
    onClick: () => !justCame && answer(flag),
  });
  // Empty strings fall through as well, so the described-by text of the dialog is never blank.
  const reason = flag.reason || flag.message || 'No reason was recorded. Contact the nurse who sent this.';
  return (
    <Portal>
      <div className="pf-overlay">
        <FocusTrap active>
          <section
            role="alertdialog"
            aria-modal
            aria-labelledby={`${id} title`}
            aria-describedby={`${id} reason`}
            className="pf-alert"
            tabIndex={-1}
          >
            <header>
              <IconAlertTriangle size={28} aria-hidden />
              <div>
                <span>Patient flagged</span>
                <h2 id={`${id} title`}>Urgent review requested</h2>
              </div>
              {position && <span className="pf-position">{position}</span>}
            </header>
            <div className="pf-sender">
              <PersonAvatar name={sender} />
              <div>
                <b>{sender}</b>
                <span>
                  {[flag.flaggedByRole, whenOf(flag)].filter(Boolean).join(' · ') || 'Flagged this patient'}
                </span>
              </div>
            </div>
            <dl>
              <dt>Patient</dt>
              <dd>
                <b>{flag.patientName || 'Unnamed patient'}</b>
                {about && ` · ${about}`}
                {flag.patientId && <PlaceOf patientId={flag.patientId} />}
              </dd>
              <dt>Reason</dt>
              <dd id={`${id} reason`}>{reason}</dd>
            </dl>
            {error && (
              <Text role="alert" size="sm" c="red.8" px="lg">
                {error}
              </Text>
            )}
            <footer>
              <Button variant="default" {...press(onLater)}>
                Later
              </Button>
              <Button variant="default" {...press(onReviewed)}>
                Mark reviewed
              </Button>
              {flag.patientId && (
                <Button data-autofocus {...press(onOpenPatient)}>
                  Open patient chart
                </Button>
              )}
            </footer>
            <p>“Later” leaves this unread in your notifications. “Mark reviewed” clears it everywhere.</p>
          </section>
        </FocusTrap>
      </div>
    </Portal>
  );
}
