/*
 * Offers the laboratory page as section `lab`, importing its module on demand.
 */
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  lab: section(
    lazily(() => import('./LaboratorySurveillancePage').then(module => module.LaboratorySurveillancePage)),
  ),
};
