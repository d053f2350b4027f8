import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  pharmacy: section(
    lazily(() => import('./PharmacySurveillancePage').then(module => module.PharmacySurveillancePage)),
  ),
};
