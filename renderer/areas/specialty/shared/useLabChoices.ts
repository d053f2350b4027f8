import { useLoaded } from '#ui/data/useLoaded';
import { loadLabChoices } from '../services/labChoices';

/** The tests that can be ordered of the facility's laboratory; loaded once for all who order some. */
export const useLabChoices = (when: boolean) =>
  useLoaded({ choice: [], when, remember: 'clinics.laboratory', load: loadLabChoices });
