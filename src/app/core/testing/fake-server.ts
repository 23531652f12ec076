import {
  HttpBackend,
  HttpErrorResponse,
  type HttpRequest,
  HttpResponse,
  provideHttpClient,
} from '@angular/common/http';
import { from, switchMap, throwError } from 'rxjs';
import { isApiErrorBody } from '../http/http.ts';

/**
 * A response of the fake server. A number is an error with this status (0: no response), and an `ApiError` an
 * error with a body. A function receives the request's body and returns the response. Anything else is the
 * body of a successful response.
 */
type Answer = unknown;

/**
 * Fake API for tests. Returns the responses set with `on`, in order, and repeats the last one. `calls`,
 * `queries` and `bodies` record the requests.
 */
export class FakeServer {
  readonly calls: string[] = [];
  readonly queries: string[] = [];
  readonly bodies: unknown[] = [];
  private readonly answers = new Map<string, Answer[]>();

  readonly providers = [
    provideHttpClient(),
    {
      provide: HttpBackend,
      useValue: {
        handle: (request: HttpRequest<unknown>) =>
          from(Promise.resolve(this.answerTo(request))).pipe(
            switchMap((answer) => {
              const refusal = refusalOf(answer);
              return refusal ? throwError(() => refusal) : [new HttpResponse({ status: 200, body: answer })];
            }),
          ),
      },
    },
  ];

  /**
   * `call` is the method and the path below "/api", such as "GET /studios/mine". A response may also be a
   * promise.
   */
  on(call: string, ...answers: Answer[]): this {
    this.answers.set(call, answers);
    return this;
  }

  private answerTo(request: HttpRequest<unknown>): Answer {
    const call = `${request.method} ${request.url.replace(/^.*?\/api\//, '/')}`;
    this.calls.push(call);
    this.queries.push(request.params.toString());
    this.bodies.push(request.body);
    const answers = this.answers.get(call) ?? [404];
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    return typeof answer === 'function' ? answer(request.body) : answer;
  }
}

function refusalOf(answer: Answer): HttpErrorResponse | null {
  if (typeof answer === 'number') return new HttpErrorResponse({ status: answer });
  return isApiErrorBody(answer) ? new HttpErrorResponse({ status: answer.statusCode, error: answer }) : null;
}
