// Among the services: the clinical forms, whose pieces the patient's record uses, hand themselves over there.
export * from '../../services/clinicalForms';
