import { type ContactAnswer, ResearchContactCard } from '../shared/ResearchContactCard';
import { useResearchContext } from '../shared/useResearchContext';

interface RegistrationQuestionProps {
  value: ContactAnswer;
  onChange: (value: ContactAnswer) => void;
}

/** The question at the registration of a patient, where the facility asks it. */
export function RegistrationQuestion(props: RegistrationQuestionProps) {
  const { askAtRegistration } = useResearchContext();
  return askAtRegistration ? <ResearchContactCard {...props} /> : null;
}
