/*
 * Ties two section names to pages that are imported on demand; the first also reads its options,
 * handing icd10Code on as newCode.
 */
import { asText } from '#core/kit/answers';
import { lazily, type Sections, section } from '../shared/sections';

export const sections: Sections = {
  'syndromic-classification': section(
    lazily(() => import('./SyndromicClassificationPage').then(module => module.SyndromicClassificationPage)),
    ({ options }) => ({ newCode: asText(options.icd10Code), description: asText(options.description) }),
  ),
  'event-mapping': section(
    lazily(() => import('./feed/EventMappingPage').then(module => module.EventMappingPage)),
  ),
};
