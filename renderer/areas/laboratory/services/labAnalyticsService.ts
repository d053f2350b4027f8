import { asNumber, asText, expectList, expectRecord, type Fields, isRecord } from '#core/kit/answers';
import { laboratory } from './labCalls';
import { type LabQuery, labOrFacility } from './labScope';

/** First and last day, both included, as "YYYY-MM-DD". */
interface Days {
  startDate: string;
  endDate: string;
}

/** What a laboratory did in some days; a figure that the server leaves out is not known. */
export interface LabAnalytics {
  totalTests?: number;
  completedTests?: number;
  revenue?: number;
  /** Minutes from the request to the result. */
  averageTurnaround?: number;
  criticalResults?: number;
  rejectedSamples?: number;
}

/** One column of the volume: a day, or the week that begins on it. */
export interface VolumeBucket {
  date: string;
  totalTests: number;
  byPriority: { routine: number; urgent: number; stat: number };
  revenue: number;
}

const count = (value: unknown) => asNumber(value) ?? 0;

function bucketOf({ date, totalTests, byPriority, revenue }: Fields): VolumeBucket {
  const { routine, urgent, stat } = isRecord(byPriority) ? byPriority : {};
  return {
    date: asText(date),
    totalTests: count(totalTests),
    byPriority: { routine: count(routine), urgent: count(urgent), stat: count(stat) },
    revenue: count(revenue),
  };
}

/** The text of a file, however the server wraps it. */
export function fileTextOf(answer: unknown): string {
  if (typeof answer === 'string') return answer;
  const data = isRecord(answer) ? answer.data : undefined;
  if (typeof data === 'string') return data;
  const content = data ?? answer;
  return content === undefined || content === null ? '' : JSON.stringify(content, null, 2);
}

/** How much the laboratory did, and what it earned; never from a copy, or old figures would be compared with new ones. */
export const labAnalyticsService = {
  getSummary: async (days: Days, signal?: AbortSignal): Promise<LabAnalytics> => {
    const found = expectRecord(
      await laboratory.readNow('getAnalyticsSummary', [], { ...labOrFacility(), ...days }, signal),
    );
    return {
      totalTests: asNumber(found.totalTests),
      completedTests: asNumber(found.completedTests),
      revenue: asNumber(found.revenue),
      averageTurnaround: asNumber(found.averageTurnaround),
      criticalResults: asNumber(found.criticalResults),
      rejectedSamples: asNumber(found.rejectedSamples),
    };
  },
  getVolume: async (
    query: Days & { period: 'daily' | 'weekly' },
    signal?: AbortSignal,
  ): Promise<VolumeBucket[]> =>
    expectList(
      await laboratory.readNow('getAnalyticsVolume', [], { ...labOrFacility(), ...query }, signal),
      'volume',
      'buckets',
    ).map(bucketOf),
  /** The text of a file that the server writes. */
  exportAnalytics: async (kind: string, query: LabQuery & Days): Promise<string> =>
    fileTextOf(await laboratory.readNow('exportAnalytics', [kind], { ...labOrFacility(), ...query })),
};
