// Among the services, so that areas whose pieces the patient's record uses can name the allergies too.
export { usePatientAllergies } from '../services/usePatientAllergies';
