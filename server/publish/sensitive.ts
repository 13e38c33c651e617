import * as z from 'zod';
import { list, oneOf } from '../core/validate';

/** Why a post's media is covered at first. */
const SENSITIVE_MARKS = ['nudez', 'violencia', 'sangue', 'drogas'];

/** The marks come as a list, or as a text with commas. */
const splitMarks = (sent: unknown) => (typeof sent === 'string' ? (sent.toLowerCase().match(/[^,\s]+/g) ?? []) : sent);

/** A body's field for them; each is kept once. */
export const sensitiveMarks = z
  .preprocess(splitMarks, list(oneOf(SENSITIVE_MARKS, 'O aviso'), SENSITIVE_MARKS.length, 'A lista de avisos'))
  .default([])
  .transform((sent) => SENSITIVE_MARKS.filter((mark) => sent.includes(mark)));
