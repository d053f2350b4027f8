import { Text } from '@mantine/core';
import type { MatchCandidate } from '../services/patientIndexService';
import { candidateText } from './registryRules';
import '../external/external.css';

/** Who it may be, how likely, and why. */
export const CandidateList = ({ candidates }: { candidates: readonly MatchCandidate[] }) => (
  <ul className="ed-candidates">
    {candidates.map(candidate => (
      <li key={candidate.patientId}>
        <b>{Math.round((candidate.score ?? 0) * 100)}%</b>
        <div>
          {candidateText(candidate)}
          <Text size="xs" c="dimmed">
            {(candidate.reasons ?? []).join(', ')}
          </Text>
        </div>
      </li>
    ))}
  </ul>
);
