import { authImages } from '../shared/authImages';

/** The pictures beside the set-up of a laboratory. */
export const LAB_IMAGES = authImages(3, 1, 2, 5, 4);

export const LAB_SETUP_STEPS = ['Facility Info', 'Admin Account', 'Equipment & Tests', 'Complete'];
