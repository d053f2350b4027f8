/*
 * Importing this module is enough to start following the research setting and to give the patients
 * area its registration question, together with the call that stores the answer.
 */
import { researchQuestion } from '#areas/patients/shared/researchQuestion';
import { followResearch } from './activeResearch';
import { RegistrationQuestion } from './clinical/RegistrationQuestion';
import { researchService } from './services/researchService';

followResearch();
researchQuestion.provide({
  Question: RegistrationQuestion,
  setContactPreference: researchService.setContactPreference,
});
