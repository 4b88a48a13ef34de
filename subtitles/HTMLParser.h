// Cuts lines of SAMI or HTML into a flat list of tags and texts: comments removed, entities decoded.
// "<<" and ">>" are the brackets themselves.
#pragma once

#include <QString>
#include <QStringList>

#include <vector>

struct THTMLAttribute {
    QString Name;  // upper case
    QString Value; // as written, without its quotes
};

struct THTMLToken {
    QString Text; // a tag's name in upper case ("SYNC", "/P"), or the text itself
    bool IsTag = false;
    std::vector<THTMLAttribute> Attributes;
    int Line = 0;    // of the input, in which a tag begins
    int Caption = 0; // of a file, that begins here: see TCaptionLine
};

class THTMLParser {
public:
    QStringList InputLines; // filled by the caller

    void Parse(bool breakAtLineEnd); // true: a line end after text is a "BR" of its own
    void ClearTokens() { Tokens.clear(); }

    std::vector<THTMLToken> Tokens;

private:
    QStringView WithoutComments(QStringView line, QString& shortened);
    bool EndsInWord() const;
    void ReadLine(QStringView line);
    void ReadLineEnd();
    void FlushText();
    void FlushTag();

    QString pendingText;
    QString pendingTag;
    int lineNumber = 0;
    int lineOfTag = 0;
    bool inTag = false;
    bool inComment = false;
    bool hadText = false;   // since the last break that the text itself has
    bool justBroke = false; // at a line end, so a break that follows it is the same one
};

// Text of another format as it has to stand in SAMI: tags stay, other brackets are doubled.
QString EscapeBrackets(QStringView text);
