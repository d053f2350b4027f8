/*
 * Puts the patients of a mental health clinic who need attention first, and below them those with
 * severe symptoms. The answer for the chosen department and officer is mapped into one type of
 * person, which feeds both lists. The colour of an urgent row and the tags that explain it are
 * worked out separately from the same fields, so a change to one usually concerns the other. The
 * tiles above come from the answer's own counts and not from the length of the lists.
 */
import { departmentWorkspaceService } from '#areas/departments/services/departmentWorkspaceService';
import { type Fields, listOf } from '#core/kit/answers';
import { formatDay } from '#core/kit/dates';
import type { RecordBy } from '#core/kit/records';
import { Tag } from '#ui/badges/Tag';
import { Board, BoardSection, BoardTiles } from '#ui/board/Board';
import type { SpecialtyRegisterProps } from '../shared/clinicTypes';
import { BoardFrame } from './BoardFrame';
import { countsOf, mentalPatientOf, shareText } from './boardRecords';
import { RISK_ASSESSMENT_LEVELS, SYMPTOM_SEVERITIES } from './boardWords';
import { ClientRow } from './ClientRow';

type Person = RecordBy<typeof mentalPatientOf>;

/**
 * A missing risk assessment or a high overall risk makes the row critical. An overdue review alone
 * doesn't: such a person stays at "warning", although the tag for the review itself is critical.
 */
const isInDanger = ({ needsRiskAssessment, notedElsewhere, overall }: Person) =>
  Boolean(needsRiskAssessment || notedElsewhere) || overall === 'high';

/** Who must be seen before anybody else. */
export function MentalHealthBoard({ departmentId, officerId, onSelect }: SpecialtyRegisterProps) {
  // The officer is part of the choice as well as of the request, since another officer means other
  // people and other counts.
  return (
    <BoardFrame
      title="Mental health"
      isPageTitle
      note="PHQ-9 and GAD-7 scores, and structured risk assessments."
      choice={[departmentId, officerId]}
      load={signal => departmentWorkspaceService.psychBoard(departmentId, { officerId }, signal)}
    >
      {answer => {
        const count = countsOf(answer);
        const list = (name: string) => listOf<Fields>(answer[name]).map(mentalPatientOf);
        // Response and remission are shares of the same group, those followed up, so the two
        // percentages can overlap and needn't add up to a whole. One person may stand in both
        // lists, and the keys carry a prefix for each list.
        return (
          <>
            <BoardTiles
              tiles={[
                {
                  label: 'Self-harm item, not assessed',
                  value: count('selfHarmUnassessed'),
                  color: 'critical',
                },
                {
                  label: 'High risk',
                  value: count('highRisk'),
                  color: 'critical',
                  // The department counts by what stands at the enrolment.
                  detail: 'by the last risk assessment',
                },
                { label: 'Risk reviews overdue', value: count('reviewsOverdue'), color: 'critical' },
                { label: 'Severe symptoms', value: count('severeSymptoms'), color: 'warning' },
                { label: 'Not screened', value: count('notScreened') },
                { label: 'Response (PHQ-9)', value: shareText(count('responders'), count('followedUp')) },
                { label: 'Remission (PHQ-9)', value: shareText(count('remission'), count('followedUp')) },
                { label: 'Patients', value: count('patients') },
              ]}
            />
            <Board>
              <BoardSection
                title="Needs attention now"
                color="critical"
                rows={list('urgent')}
                empty="No one needs urgent attention."
              >
                {person => (
                  <ClientRow
                    key={`u-${person.enrolmentId}`}
                    of={person}
                    onSelect={onSelect}
                    color={isInDanger(person) ? 'critical' : 'warning'}
                    chips={<Reasons of={person} />}
                  />
                )}
              </BoardSection>
              <BoardSection title="Severe symptoms" color="warning" rows={list('severe')}>
                {person => (
                  <ClientRow
                    key={`s-${person.enrolmentId}`}
                    of={person}
                    onSelect={onSelect}
                    chips={
                      <>
                        <Score name="PHQ-9" of={person.phq9} />
                        <Score name="GAD-7" of={person.gad7} />
                      </>
                    }
                  />
                )}
              </BoardSection>
            </Board>
          </>
        );
      }}
    </BoardFrame>
  );
}

/**
 * Tells why somebody is on the urgent list; several reasons can show at once. With a positive item
 * 9 and an overall risk of "high", the row gets the tag for the item, the tag "High risk", and the
 * level introduced as "earlier", because it was judged before the new sign. Without such a sign
 * the same level is introduced as "overall". If no level exists, the text says that there is no
 * assessment.
 */
function Reasons({ of: person }: { of: Person }) {
  const { needsRiskAssessment, notedElsewhere, overall, reviewOverdue, nextReviewOn } = person;
  return (
    <>
      {needsRiskAssessment && (
        <Tag color="critical">
          PHQ-9 item 9 positive {formatDay(needsRiskAssessment.since)} — no risk assessment
        </Tag>
      )}
      {notedElsewhere && (
        <Tag color="critical">
          Thoughts of suicide noted {formatDay(notedElsewhere.since)} — no risk assessment
        </Tag>
      )}
      {overall === 'high' && <Tag color="critical">High risk</Tag>}
      {reviewOverdue && <Tag color="critical">Risk review overdue ({formatDay(nextReviewOn)})</Tag>}
      {overall ? (
        <span>
          {/* What was judged before says nothing of now. */}
          {needsRiskAssessment || notedElsewhere ? 'earlier' : 'overall'}{' '}
          <RISK_ASSESSMENT_LEVELS.Badge of={overall} />
        </span>
      ) : (
        'No assessment'
      )}
    </>
  );
}

/**
 * Draws nothing when the questionnaire has no score. The test is on the score object and not on
 * its total, so a total of 0 is still shown. The type is taken from PHQ-9 but serves GAD-7 too, so
 * both must keep the same shape.
 */
const Score = ({ name, of: score }: { name: string; of: Person['phq9'] }) =>
  score && (
    <Tag color={SYMPTOM_SEVERITIES.color(score.severity)}>
      {name} {score.total} {SYMPTOM_SEVERITIES.label(score.severity)}
    </Tag>
  );
