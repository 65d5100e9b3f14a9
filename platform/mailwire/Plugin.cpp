/*
 * Ties each class to the id by which the program has it created.
 */
#include "kernel/Extcore.h"
#include "platform/mailwire/account/MailSolution.h"
#include "platform/mailwire/mime/MailParser.h"

using Mailwire::MailParser;
using Mailwire::MailSolution;

EXTCORE_REGISTER(MailSolution, "com.zorvan.email.solution");
EXTCORE_REGISTER(MailParser, "com.zorvan.email.parser");
