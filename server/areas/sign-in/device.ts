import type { FastifyRequest } from 'fastify';
import { REFRESH_COOKIE } from '../../auth/cookies.ts';
import type { Device } from '../../auth/sessions.ts';

/** The device that sent this request. */
export function deviceOf({ headers, ip, cookies }: FastifyRequest, native: boolean): Device {
  const userAgent = headers['user-agent']?.slice(0, 400) ?? null;
  // The phone app signs in with Google through the phone's browser, which keeps a session of its own.
  return { native, ip, userAgent, formerToken: native ? undefined : cookies[REFRESH_COOKIE] };
}

/** Masks an IP address, but leaves enough to recognise one's own: "93.41.•.•". */
export function maskedIp(ip: string | null): string | null {
  if (!ip) return null;
  const [, v4] = /^(?:::ffff:)?(\d+\.\d+)\.\d+\.\d+$/.exec(ip) ?? [];
  return v4 ? `${v4}.•.•` : `${ip.split(':').slice(0, 2).join(':')}:•`;
}
