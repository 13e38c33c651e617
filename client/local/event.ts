/** Something that takes place in a city, as the server sends it wherever events are listed. */
export interface Evento {
  id: number;
  title: string;
  kind: 'festa' | 'show' | 'feira' | 'esporte' | 'cultura' | 'outro';
  starts_at: number;
  place: string;
  /** The slug of the city. */
  city: string;
  lat: number | null;
  lng: number | null;
  description: string;
  author_sub: string;
  author_name: string;
  /** How many people said that they come. */
  interested: number;
  /** How many showed up at the door. */
  checkins: number;
}
