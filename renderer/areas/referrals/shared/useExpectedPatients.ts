import { useLoaded } from '#ui/data/useLoaded';
import { referralsService } from '../services/referralsService';

/** Inbound emergencies and transfers that have not arrived. */
export const useExpectedPatients = () =>
  useLoaded({
    load: signal => referralsService.getExpecting({}, signal),
    changes: ['referrals'],
    every: 60_000,
  });
