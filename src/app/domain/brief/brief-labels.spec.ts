import { describe, expect, it } from 'vitest';
import { preferredTimesText, timeWindowLabel, travelRadiusLabel, zoneListLabel } from './brief-labels.ts';

describe('labels of a brief', () => {
  it('include time windows and radii that clients can’t choose', () => {
    expect([timeWindowLabel('FLEXIBLE'), timeWindowLabel('WITHIN_6_MONTHS'), timeWindowLabel(null)]).toEqual([
      'Nessuna fretta',
      'Entro 6 mesi',
      null,
    ]);
    expect([travelRadiusLabel(0), travelRadiusLabel(30)]).toEqual(['Solo la mia città', 'Fino a 30 km']);
    expect(zoneListLabel(['polso-sx', 'altrove'])).toBe('Polso sx + altrove');
  });

  it('omit preferred days and times that exclude nothing', () => {
    expect(preferredTimesText([3, 1], 'ANY')).toBe('Mer, Lun');
    expect(preferredTimesText([1, 2, 3, 4, 5, 6, 7], 'AFTERNOON')).toBe('pomeriggio');
  });
});
