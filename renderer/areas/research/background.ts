import { setResearchQuestion } from '#areas/patients/shared/researchQuestion';
import { followResearch } from './activeResearch';
import { RegistrationQuestion } from './clinical/RegistrationQuestion';
import { researchService } from './services/researchService';

followResearch();
setResearchQuestion({
  Question: RegistrationQuestion,
  setContactPreference: researchService.setContactPreference,
});
