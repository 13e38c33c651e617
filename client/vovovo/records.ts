/** A member's dating profile. */
export interface VovovoPerfil {
  /** Visible to others. */
  enabled: boolean;
  /** Between 18 and 99 whenever it is enabled. */
  age: number | null;
  gender: '' | 'mulher' | 'homem' | 'outro';
  /** Whom the person wants to see. */
  pref: 'ambos' | 'mulheres' | 'homens';
  /** The slug of a city; empty for the city of the account. */
  city: string;
  work: string;
  tagline: string;
  /** How far away people may be, in km. */
  max_km: number;
  /** The main photo stands above the city's feed. */
  show_in_plaza: boolean;
  /** Verified by a selfie. */
  verified: boolean;
}
